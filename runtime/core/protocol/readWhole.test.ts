/*
 * Checks that `limitAnswer` rejects an endless answer and cancels its stream, and reads short ones
 * like a plain `Response`.
 */
import { expect, test } from 'vitest'
import { limitAnswer } from './readWhole.ts'

test('an answer without end fails, and is given up', async () => {
  // With 8 MiB per chunk, 16 chunks fill the limit of 128 MiB exactly, and the 17th exceeds it.
  const chunk = new Uint8Array(8 * 1024 * 1024)
  let isGivenUp = false
  const endless = new ReadableStream({ pull: (stream) => stream.enqueue(chunk), cancel: () => void (isGivenUp = true) })
  await expect(limitAnswer(new Response(endless)).json()).rejects.toMatchObject({ name: 'AnswerTooLongError' })
  expect(isGivenUp).toBe(true)
})

test('any other is read as before', async () => {
  const read = (text?: string) => limitAnswer(new Response(text))
  // `JSON.parse` would fail on the leading byte order mark if decoding kept it.
  expect(await read('\ufeff{"name":"Wörld"}').json()).toEqual({ name: 'Wörld' })
  expect(Buffer.from(await read('Wörld').arrayBuffer()).toString()).toBe('Wörld')
  expect(await read().text()).toBe('')
  await expect(read('<html>').json()).rejects.toThrow(SyntaxError)
})
