/*
 * Feeds hand-built bytes to the NBT reader and to the joining of server lists, and compares the
 * results. Each field of a record is written as type, name and content, and a 0 closes the record.
 * The helpers write the start of the root record and the names; the tests add the rest, closing 0
 * included, and cut it short where damage is wanted.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { deserialize } from './deserialize.ts'
import { joinServerLists } from './joinServerLists.ts'
import { ServerInfo, ServersData } from './ServersData.ts'
import { TagType } from './TagType.ts'

/** Creates an NBT file with these bytes in its root record. */
const root = (...bytes: number[]) => Uint8Array.from([10, 0, 0, ...bytes])
/**
 * The length takes two bytes with the upper one fixed at 0, so this holds for ASCII texts of up to
 * 255 characters.
 */
const name = (text: string) => [0, text.length, ...Buffer.from(text)]

test('the list of servers is read into its records, and nothing else of it', async () => {
  const file = await readFile(join(import.meta.dirname, '../testData/servers.dat'))
  const { servers } = await deserialize(file, { type: ServersData })
  expect(servers).toStrictEqual([
    Object.assign(new ServerInfo(), { name: 'Home', ip: '127.0.0.1:25570', icon: 'iVBORw0=', acceptTextures: 1 }),
    // Its `acceptTextures` has another type, and is ignored.
    Object.assign(new ServerInfo(), { name: 'World', ip: 'play.example.org' }),
  ])
  const plain = await deserialize(gzipSync(file), { compressed: 'gzip' })
  expect(plain.servers[1]).toEqual({ name: 'World', ip: 'play.example.org', acceptTextures: 1, later: { seed: 5n } })
  expect(await deserialize(file, { type: { servers: [{ name: TagType.String }] } })).toEqual({ servers: [{ name: 'Home' }, { name: 'World' }] })
})

test('two lists of servers become one, in which each is as the game wrote it', async () => {
  const file = await readFile(join(import.meta.dirname, '../testData/servers.dat'))
  const server = (ip: string) => [8, ...name('ip'), ...name(ip), 0]
  // Elements carry no type or name of their own: the list states type 10 once, then a count in
  // four bytes. An empty list has type 0 instead.
  const list = (...ips: string[]) => Buffer.from(root(9, ...name('servers'), ips.length ? 10 : 0, 0, 0, 0, ips.length, ...ips.flatMap(server), 0))
  expect(joinServerLists(file, list('play.example.org'))).toEqual(file)
  // The empty list has element type 0, so the result can only equal the other file if that type is
  // written anew as 10.
  expect(joinServerLists(list(), file)).toEqual(file)
  const { servers } = await deserialize(joinServerLists(file, list('new', 'play.example.org')))
  expect(servers.map(({ ip }: ServerInfo) => ip)).toEqual(['127.0.0.1:25570', 'play.example.org', 'new'])
  expect(() => joinServerLists(file, Buffer.from('text'))).toThrow()
})

test('whatever stands beside what is wanted is passed over', async () => {
  const long = [0, 0, 0, 0, 0, 0, 0, 1]
  // Each row is a type and its content, and the name `other` is put between them. All rows come
  // before `wanted`, so skipping one byte too many or too few would keep it from being read
  // correctly.
  const values = [
    ...[
      [1, 1],
      [2, 0, 1],
      [3, 0, 0, 0, 1],
      [4, ...long],
      [5, 0, 0, 0, 1],
      [6, ...long],
      [8, 0, 2, 97, 98],
    ],
    ...[
      [7, 0, 0, 0, 2, 1, 1],
      [11, 0, 0, 0, 1, 0, 0, 0, 1],
      [12, 0, 0, 0, 1, ...long],
    ],
    ...[
      [9, 10, 0, 0, 0, 2, 1, ...name('a'), 1, 0, 0],
      [9, 0, 0, 0, 0, 0],
      [10, 8, ...name('b'), 0, 1, 97, 0],
    ],
  ].flatMap(([type, ...content]) => [type!, ...name('other'), ...content])
  expect(await deserialize(root(...values, 1, ...name('wanted'), 7, 0), { type: { wanted: TagType.Byte } })).toEqual({ wanted: 7 })
})

test('texts are read in the form of Java and in that of other programs; the last of a name counts', async () => {
  const text = (...bytes: number[]) => [8, ...name('t'), 0, bytes.length, ...bytes]
  const smile = [0xf0, 0x9f, 0x98, 0x80]
  const javaSmile = [0xed, 0xa0, 0xbd, 0xed, 0xb8, 0x80]
  // The second `t` replaces the first. In it, 0xc0 0x80 is the character 0, the two Java triples
  // give 0xd83d and 0xde00, which form one smile, the four UTF-8 bytes give another, and 0xff is
  // invalid in both forms.
  expect(await deserialize(root(...text(1), ...text(0xc0, 0x80, ...javaSmile, ...smile, 0xff), 0))).toEqual({ t: '\0😀😀\ufffd' })
  // 40000 is above 32767, so a length read as a signed number would be negative.
  const long = [8, ...name('t'), 40000 >> 8, 40000 & 0xff, ...new Array(40000).fill(97)]
  expect((await deserialize(root(...long, 0))).t).toHaveLength(40000)
})

test('damage is an error', async () => {
  const cases: [Uint8Array, string | RegExp][] = [
    [Uint8Array.of(0), 'NBTEnd'],
    [Uint8Array.of(9), 'Root tag must be a named compound tag. 9'],
    [root(13, ...name('x')), 'Unknown type 13'],
    [root(9, ...name('x'), 14), 'Unknown type 14'],
    [root(3, ...name('x'), 0, 0), 'Illegal offset'],
    [root(7, ...name('x'), 255, 255, 255, 255, 0), 'Illegal count: -1'],
    [root(12, ...name('x'), 127, 255, 255, 255, 0), 'Illegal count: 2147483647'],
    // A list of values without content: a file could claim any number of them.
    [root(9, ...name('x'), 0, 0, 0, 0, 1, 0), 'Illegal count: 1 values of type End'],
    [gzipSync(root(0)), 'Root tag must be a named compound tag. 31'],
  ]
  for (const [bytes, message] of cases) await expect(deserialize(bytes), String(message)).rejects.toThrow(message)
  // Small buffers of Node share their memory with others. Reading must not continue there.
  await expect(deserialize(Buffer.from(root(3, ...name('x'))))).rejects.toThrow('Illegal offset')
  await expect(deserialize(gzipSync(Buffer.alloc(2 ** 24 + 1)), { compressed: true })).rejects.toThrow(RangeError)
  // A field declared with a plain type is skipped if the file has another type. A list schema is
  // not compared beforehand, so the record found here reaches `readCompound`, which throws.
  await expect(deserialize(root(10, ...name('servers'), 0, 0), { type: ServersData })).rejects.toThrow('IllegalState')
})
