/*
 * Answers requests on a message port by running the handler they name and posting its result or
 * error under the same id. An async generator is kept under that id, so that each further request
 * pulls one step from it until it ends, fails or is closed.
 */
import { parentPort, type MessagePort } from 'node:worker_threads'
import { getSerializedError } from '../errors/getSerializedError.ts'
import { installStackFormat } from '../stackFormat.ts'
import type { WorkerReply, WorkerRequest } from './protocol.ts'

/** Functions that a worker offers. They return a result, a promise or an async generator. */
export type WorkerHandlers = Record<string, (...args: any[]) => unknown>

export function serveWorker(handlers: WorkerHandlers, port: MessagePort = parentPort!) {
  if (port === parentPort) installStackFormat()
  const generators = new Map<number, AsyncGenerator>()
  let inFlight = 0

  const send = (reply: WorkerReply) => port.postMessage(reply)

  async function run({ type, id, args, close }: WorkerRequest): Promise<unknown> {
    if (close) {
      await generators.get(id)?.return(undefined)
      generators.delete(id)
      return
    }
    // The lookup comes first, so a later request for an open generator starts no second handler;
    // its `type` and `args` are ignored.
    const outcome = generators.get(id) ?? (await handlers[type]!(...args))
    if (!isAsyncGenerator(outcome)) return outcome
    generators.set(id, outcome)
    const step = await outcome.next()
    if (step.done) generators.delete(id)
    return step
  }

  port.on('message', async (request: WorkerRequest) => {
    const { id } = request
    inFlight++
    try {
      send({ id, result: await run(request) })
    } catch (error) {
      generators.delete(id)
      send({ id, error: error instanceof Error ? await getSerializedError(error) : error })
    }
    // Requests overlap while their handlers wait, so only the last one to be answered reports
    // idle.
    if (--inFlight === 0) send('idle')
  })
}

const isAsyncGenerator = (value: unknown): value is AsyncGenerator =>
  typeof value === 'object' && value !== null && Symbol.asyncIterator in value && 'next' in value
