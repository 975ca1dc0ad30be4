/*
 * Feeds encoded bytes through OutputDecoder in chunks and compares the decoded texts with the
 * originals. The real detection and decoding functions are used, but called directly instead of on
 * another thread. Covered are cuts inside characters, the game's colour codes, a wrong first guess
 * and a failing worker.
 */
import iconv from 'iconv-lite'
import { expect, test, vi } from 'vitest'
import { decode, guessEncodingByBuffer } from './encoding.ts'
import type { EncodingWorker } from './EncodingWorker.ts'
import { OutputDecoder } from './OutputDecoder.ts'

const worker: EncodingWorker = {
  decode: async (...args) => decode(...args),
  guessEncodingByBuffer: async (bytes) => guessEncodingByBuffer(bytes),
}

/**
 * By default, a reported failure fails the test.
 */
async function read(chunks: Buffer[], from = worker, onFailure = expect.fail as (error: unknown) => void) {
  async function* stream() {
    yield* chunks
  }
  const texts: string[] = []
  for await (const text of new OutputDecoder(from, onFailure).read(stream())) texts.push(text)
  return texts
}

test('every encoding is found behind plain text, wherever the chunks are cut', async () => {
  // One line has 55 bytes, so 165 bytes of plain ASCII come first. With chunks of 50, the first
  // three hold nothing that hints at an encoding.
  const plain = '[12:00:00] [main/INFO]: Loading Minecraft with 61 mods\n'.repeat(3)
  const cases = [
    ['utf8', 'Ошибка é 加载 🎮'],
    ['gbk', '加载资源包时发生错误，请检查您的安装。'],
    ['big5', '載入資源包時發生錯誤，請檢查您的安裝。'],
    ['shift_jis', 'リソースパックの読み込み中にエラーが発生しました。'],
    ['euc-kr', '리소스 팩을 불러오는 중 오류가 발생했습니다.'],
    ['win1251', 'Процесс не может получить доступ к файлу'],
    ['cp866', 'Процесс не может получить доступ к файлу'],
    ['win1252', 'Échec du chargement, vérifiez votre installation à côté.'],
  ]
  for (const [encoding, text] of cases) {
    const bytes = iconv.encode(`${plain}${text}\n${plain}${text}`, encoding)
    for (const size of [50, 97, 4096]) {
      const chunks = Array.from({ length: Math.ceil(bytes.length / size) }, (_, i) => bytes.subarray(i * size, (i + 1) * size))
      // Compares only the end, which is the second copy of the text.
      expect((await read(chunks)).join('').slice(-text.length), `${encoding} in chunks of ${size}`).toBe(text)
    }
  }
})

// The sign § is the byte 0xA7 in win1252 and win1251, but in big5 the same byte begins 我 and 你.
test.each([
  ['win1252', '§6Robin§r found a §adiamond§r'],
  ['win1252', '§aTeleportiert nach Köln'],
  ['win1251', '§aИгрок §bвышел из игры'],
  ['utf8', '§aFrançais'],
  ['big5', '我的世界載入資源包時發生錯誤'],
  ['big5', '你好'],
])('in %s, the sign before the colours of the game is no letter: %s', async (encoding, text) => {
  expect(await read([iconv.encode(`[CHAT] ${text}\n`, encoding)])).toEqual([`[CHAT] ${text}\n`])
})

test('a first guess from too little text is mended, and a broken worker loses no output', async () => {
  const lines = ['Folder C:\\Users\\张伟\n', '错误: 找不到或无法加载主类，请检查您的安装\n', '张伟\n']
  const texts = await read(lines.map((line) => iconv.encode(line, 'gbk')))
  // The first text is left out, as two Chinese characters may be too little for a right guess. The
  // last line has the same two and must be right by then.
  expect(texts.slice(1)).toEqual(lines.slice(1))

  const onFailure = vi.fn()
  const broken = { ...worker, decode: () => Promise.reject(new Error('gone')) }
  expect(await read([Buffer.from('plain\n'), Buffer.from('é\n')], broken, onFailure)).toEqual(['plain\n', 'é\n'])
  expect(onFailure).toHaveBeenCalledOnce()
})
