/*
 * Checks that `replaceFile` leaves a whole file when its process is killed or cannot write on, and
 * that it keeps the order of writes. For the first two, a child process saves without end, since
 * the test itself has to survive. What it saves can be checked without knowing how far it came.
 * All tests share one folder and one file.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readdir, readFile, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build } from 'vite'
import { beforeAll, expect, onTestFinished, test } from 'vitest'
import { hasShell } from '#tests/support/conditions'
import { createTestFolder } from '#tests/support/folders'
import { replaceFile } from './replaceFile.ts'

const root = createTestFolder()
const program = join(root, 'program.mjs')
const file = join(root, 'file.json')

/** A program that saves a list again and again. The list gets longer each time, and contains its own length. */
const source = `
  import { replaceFile } from './replaceFile.mjs'
  const [file, size] = process.argv.slice(2)
  // A file that grows beyond its limit otherwise ends the program.
  process.on('SIGXFSZ', () => {})
  for (let turn = 1; ; turn++) {
    const content = { turn, list: Array(turn + Number(size)).fill(turn) }
    await replaceFile(file, Buffer.from(JSON.stringify(content)))
    if (turn === 1) console.log('saved')
  }`

// The child is started with plain Node, so `replaceFile.ts` is first bundled with its imports into
// a module beside the program.
beforeAll(async () => {
  const input = join(dirname(fileURLToPath(import.meta.url)), 'replaceFile.ts')
  await build({
    configFile: false,
    logLevel: 'silent',
    ssr: { noExternal: true },
    build: { ssr: input, outDir: root, emptyOutDir: false, rolldownOptions: { output: { entryFileNames: 'replaceFile.mjs' } } },
  })
  await writeFile(program, source)
})

/**
 * A file that was cut off fails to parse, and one mixed from two turns would have a list that does
 * not fit its `turn`.
 */
async function expectWholeFile(size: number) {
  const { turn, list } = JSON.parse(await readFile(file, 'utf8'))
  expect(list).toHaveLength(turn + size)
}

test('a program that is killed while it saves leaves the old content or the new', async () => {
  for (let round = 0; round < 8; round++) {
    const child = spawn(process.execPath, [program, file, '20000'], { stdio: ['ignore', 'pipe', 'inherit'] })
    // Waits until the first save is done, so that the kill falls into one of the later ones.
    await once(child.stdout, 'data')
    // The random wait lets the kill hit a different step of saving in each round.
    await new Promise((resolve) => setTimeout(resolve, Math.random() * 30))
    child.kill('SIGKILL')
    await once(child, 'exit')
    await expectWholeFile(20000)
  }
})

test.runIf(hasShell)('a disk that fills up leaves the old content, and no remains of the new', async () => {
  // The file has to exist by now, as it does after the test above, because the names in the folder
  // must be the same at the end.
  const before = await readdir(root)
  // A limit for the size of files interrupts writing like a full disk.
  const limited = ['-c', 'ulimit -f 32 && exec "$@"', '', process.execPath, program, file, '16000']
  // The limit is 32 KiB. Turns 1 to 9 need about 32,030 bytes and fit; from turn 10 on, each
  // number has two digits, which makes about 48,000 bytes, and writing fails.
  const child = spawn('bash', limited, { stdio: ['ignore', 'ignore', 'pipe'] })
  onTestFinished(() => void child.kill('SIGKILL'))
  const [chunk] = await once(child.stderr, 'data')
  await once(child, 'exit')
  expect(String(chunk)).toContain('EFBIG')
  await expectWholeFile(16000)
  expect(await readdir(root)).toEqual(before)
})

test('of several writes at once, the last one stays', async () => {
  // Writes in a wrong order would only show in some of the rounds.
  for (let round = 0; round < 10; round++) {
    // `map` makes all three calls before any write has ended, so each one queues behind the one
    // before it.
    await Promise.all(['first', 'second', `last ${round}`].map((content) => replaceFile(file, content)))
    expect(await readFile(file, 'utf8')).toBe(`last ${round}`)
  }
})
