import { InternalError } from '#shared/exceptions/AnyError'

/** Limit for an answer in memory, in bytes. The longest lists have some 10 MB. An endless answer would use up all memory. */
const MAX_SIZE = 128 * 1024 * 1024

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

/** Lets `text`, `json` and `arrayBuffer` of an answer reject if it is too long. Reading it as a stream has no limit. */
export function limitAnswer(answer: Response): Response {
  const read = async () => (answer.body ? readWhole(answer.body) : Buffer.alloc(0))
  // Unlike `Buffer.toString`, this removes a byte order mark.
  const text = async () => new TextDecoder().decode(await read())
  return Object.assign(answer, {
    text,
    json: async () => JSON.parse(await text()),
    arrayBuffer: async () => new Uint8Array(await read()).buffer,
  })
}
