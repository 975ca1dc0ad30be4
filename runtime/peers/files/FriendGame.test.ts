/*
 * Feeds manifests as JSON bytes through `readFriendGame` and checks what comes out, or that it
 * throws. The JSON is split without being parsed, so the inputs aim at the splitter's handling of
 * strings, nesting and size limits. Files are checked only while the list is packed, and
 * `unpackFiles` shows what was kept.
 */
import { expect, test } from 'vitest'
import { readFriendGame, unpackFiles } from './FriendGame.ts'

const game = { name: 'Pack', runtime: { minecraft: '1.20.1' } }
const hashes = { sha1: 'b'.repeat(40) }
const read = (json: string) => readFriendGame(Buffer.from(json), 'friend')

test('the list of a friend is read file by file, whatever its texts hold', async () => {
  const paths = ['config/{"a\\"]}.txt', 'config/"files":[{', 'config/ä\\"', 'a']
  const info = { ...game, description: '"files":[{"path":"\\"}],\\' }
  // The list comes first, then last, after a nested "files" that must not be taken for it: only
  // names at depth 1 count.
  for (const manifest of [
    { files: paths.map((path) => ({ path, size: 1, hashes })), ...info },
    { ...info, more: { files: [{}] }, files: paths.map((path) => ({ hashes, path, size: 1 })) },
  ]) {
    const read = await readFriendGame(Buffer.from(JSON.stringify(manifest, undefined, 1)), 'friend')
    expect(read.info).toEqual(info)
    expect([...read.sizes.keys()]).toEqual(paths)
    expect((await unpackFiles(read)).map(({ path }) => path)).toEqual(paths)
  }
  await expect(read(JSON.stringify({ ...game, files: [] }))).resolves.toMatchObject({ info: game })
})

/**
 * Gives `count` + 1 empty records. 100,001 exceed `MAX_FILES`; as "x" they take 300,004 bytes,
 * over the 262,144 for the info.
 */
const brackets = (count: number) => `[${'{},'.repeat(count)}{}]`
test.each([
  ['more files than a game has', JSON.stringify(game).replace('}}', `},"files":${brackets(100_000)}}`)],
  ['much that is no file', JSON.stringify(game).replace('}}', `},"files":[],"x":${brackets(100_000)}}`)],
  ['much about one file', JSON.stringify(game).replace('}}', `},"files":[{"path":"a","x":${brackets(30_000)}}]}`)],
  ['no end', JSON.stringify({ ...game, files: [{ path: 'a', hashes }] }).slice(0, -20)],
])('a list with %s is none', async (_name, json) => {
  await expect(read(json)).rejects.toThrow('no game')
})

test('names that nobody could have cost no time', async () => {
  const names = ['.'.repeat(4080), `${'a/'.repeat(2000)}a`, `${'.'.repeat(250)}x/`.repeat(16)]
  // A valid size and SHA-1 are needed, or `isUsable` would drop the file before it checks the
  // path.
  const files = Array.from({ length: 1900 }, (_, index) => ({ path: `${index}${names[index % 3]}x`, size: 1, hashes }))
  const start = performance.now()
  await read(JSON.stringify({ ...game, files }))
  expect(performance.now() - start).toBeLessThan(5000)
})
