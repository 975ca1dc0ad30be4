import { InternalError } from '#shared/exceptions/AnyError'

/** The longest lists have some ten megabytes. What has no end would take all memory, and the player could not tell why. */
const MAX_SIZE = 128 * 1024 * 1024

/** All of an answer from outside at once. */
export async function readWhole(body: AsyncIterable<Uint8Array>): Promise<Buffer> {
  const chunks: Uint8Array[] = []
  let size = 0
  for await (const chunk of body) {
    size += chunk.length
    if (size > MAX_SIZE) throw new InternalError('AnswerTooLongError', 'The server answers with more than any answer needs.')
    chunks.push(chunk)
  }
  return Buffer.concat(chunks)
}

/** The same answer, which ends with a failure when somebody reads too much of it at once. As a stream, it may have any length. */
export function limitAnswer(answer: Response): Response {
  const read = async () => (answer.body ? readWhole(answer.body) : Buffer.alloc(0))
  // As opposed to the text of a buffer, without the mark that some put in front.
  const text = async () => new TextDecoder().decode(await read())
  return Object.assign(answer, {
    text,
    json: async () => JSON.parse(await text()),
    arrayBuffer: async () => new Uint8Array(await read()).buffer,
  })
}
