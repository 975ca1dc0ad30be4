/*
 * Checks how JSON files are repaired, written and read by one schema, with real files in a test
 * folder. The first tests hand bytes straight to the serializer. The later ones go through
 * `createSafeFile`, which is bound to one path, and `createSafeIO`, which gets a path with each
 * call. Mock loggers show what is reported. All tests share one folder and stay apart only by the
 * names they use in it.
 */
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { Schema } from '#shared/schemas/parts'
import { createTestFolder } from '#tests/support/folders'
import { createSafeFile, createSafeIO } from './safeFile.ts'
import { DeserializeJsonError, SafeJsonSerializer } from './SafeJsonSerializer.ts'
import type { DamagedFileError } from './setAside.ts'

/**
 * `note` has no default, so a repair can only drop a wrong value there, while the other properties
 * fall back to theirs. The name 'a/b~c' holds the two characters that JSON Pointer escapes, as ~1
 * and ~0.
 */
const schema: Schema = {
  type: 'object',
  additionalProperties: false,
  required: ['theme', 'items'],
  properties: {
    theme: { type: 'string', enum: ['dark', 'light'], default: 'dark' },
    items: { type: 'array', default: [], items: { type: 'object', required: ['id'], properties: { id: { type: 'number' } } } },
    'a/b~c': { type: 'number', default: 1 },
    note: { type: 'string' },
  },
}
const defaults = { theme: 'dark', items: [], 'a/b~c': 1 }
const items = (...ids: unknown[]) => ids.map((id) => ({ id }))

/**
 * Nothing may create older.json or missing.json in here, because tests below need them to be
 * absent.
 */
const root = createTestFolder()
const serializer = new SafeJsonSerializer<any>(schema)

test.each([
  ['nothing', '', defaults],
  ['no JSON', '{"theme": "li', defaults],
  ['another root', '[1, 2]', defaults],
  ['null', 'null', defaults],
  ['a byte order mark', '\uFEFF{"theme":"light"}', { ...defaults, theme: 'light' }],
  ['wrong types', '{"theme": 3, "note": {}, "a/b~c": "x"}', defaults],
  ['an excluded property', '{"other": 1}', defaults],
  [
    'bad items between good ones',
    JSON.stringify({ items: [...items(1), 7, ...items(2), 1, 2, 3, 4, 5, 6, {}, ...items(3)] }),
    { ...defaults, items: items(1, 2, 3) },
  ],
])('a file with %s is repaired', (_what, text, value) => {
  // With `true`, content that is still invalid after the repair would throw, so each case also
  // shows that the result fits the schema.
  expect(serializer.deserialize(Buffer.from(text), true)).toEqual(value)
})

test('what cannot be repaired is given as it is, or refused when asked to', () => {
  // 'pink' has the right type but is not in the enum. Such a value stays instead of becoming
  // 'dark', even when `items` beside it is reset to its default.
  const cases = [
    { text: '{"theme":"pink"}', value: { ...defaults, theme: 'pink' } },
    { text: '{"theme":"pink","items":"none"}', value: { ...defaults, theme: 'pink' } },
  ]
  for (const { text, value } of cases) {
    expect(serializer.deserialize(Buffer.from(text))).toEqual(value)
    expect(() => serializer.deserialize(Buffer.from(text), true)).toThrow(DeserializeJsonError)
  }
})

test('what is written is checked, but the data of the caller stays as it was', async () => {
  const logger = { warn: vi.fn(), error: vi.fn() }
  const path = join(root, 'new', 'folder', 'file.json')
  const data = { theme: 'light', extra: 1, items: 'none' }
  await createSafeFile<object>(path, schema, logger).write(data)
  expect(data).toHaveProperty('extra')
  // Writing drops `extra` and adds the missing default, but keeps the wrong `items`, which is only
  // reported. The folders above the file did not exist before.
  expect(await readFile(path, 'utf8')).toBe(JSON.stringify({ theme: 'light', items: 'none', 'a/b~c': 1 }, undefined, 2))
  expect(logger.error).toHaveBeenCalledWith(expect.objectContaining({ name: 'SerializeJsonError' }))
})

test('the last of many writes wins, and none leaves anything behind', async () => {
  const folder = join(root, 'writes')
  const file = createSafeFile<object>(join(folder, 'file.json'), schema)
  // The writes start without waiting for each other, so the order of the calls has to decide:
  // number 19 wins.
  await Promise.all(Array.from({ length: 20 }, (_, index) => file.write({ items: items(index) })))
  expect(await file.read()).toEqual({ ...defaults, items: items(19) })
  expect(await readdir(folder)).toEqual(['file.json'])
})

test('a file is taken over from where it was before, or begins with a given value', async () => {
  const at = (name: string) => join(root, name)
  await writeFile(at('old.json'), '{"theme":"light"}')
  // The first path has no file, so this also covers going on to the next one.
  const legacy = [at('older.json'), at('old.json')]
  const initial = vi.fn(async () => ({ theme: 'dark', own: true }))
  expect(await createSafeFile(at('taken.json'), schema, undefined, legacy, initial).read()).toMatchObject({ theme: 'light' })
  expect(initial).not.toHaveBeenCalled()

  const fresh = createSafeFile<object>(at('fresh.json'), schema, undefined, [at('older.json')], initial)
  // The first read returns the initial value itself, with `own`. Writing it drops that property,
  // so the second read, which comes from the file, gives plain defaults.
  expect(await fresh.read()).toEqual({ theme: 'dark', own: true })
  expect(await fresh.read()).toEqual(defaults)
  expect(initial).toHaveBeenCalledTimes(1)
})

test('what cannot be read is kept beside the file once, and told', async () => {
  const folder = join(root, 'damaged')
  const path = join(folder, 'file.json')
  await mkdir(folder)
  for (const content of ['{"theme":"light",,}', '[1]', '']) {
    const logger = { warn: vi.fn(), error: vi.fn() }
    await writeFile(path, content)
    // The order matters: the first read sets the file aside and replaces it with repaired content,
    // so the second finds nothing damaged and the logger is called just once.
    for (const read of [createSafeFile(path, schema, logger).read, () => createSafeIO(schema, logger).read(path)]) {
      expect(await read()).toEqual(defaults)
    }
    // The copy's name contains the time at which it was made, so the test can only learn it from
    // the error.
    const error = logger.error.mock.calls[0]![0] as DamagedFileError
    expect(logger.error.mock.calls).toEqual([[expect.objectContaining({ name: 'DamagedFileError', path })]])
    expect(await readFile(error.copy, 'utf8')).toBe(content)
  }
})

test('one schema serves many paths', async () => {
  const io = createSafeIO<object>(schema)
  await io.write(join(root, 'io.json'), {})
  expect(await io.read(join(root, 'io.json'))).toEqual(defaults)
  await writeFile(join(root, 'bad.json'), '{"theme":"pink"}')
  // Here the result is undefined, although a plain `deserialize` would pass 'pink' on.
  expect(await io.readIfExists(join(root, 'bad.json'))).toBeUndefined()
  expect(await io.readIfExists(join(root, 'missing.json'))).toBeUndefined()
  // Unlike the `read` of `createSafeFile`, this one does not turn a missing file into defaults.
  await expect(io.read(join(root, 'missing.json'))).rejects.toMatchObject({ code: 'ENOENT' })
  // A folder in the file's place makes the write fail, and the caller has to learn of it.
  await mkdir(join(root, 'folder.json'))
  await expect(io.write(join(root, 'folder.json'), {})).rejects.toThrow()
})
