/*
 * Checks resource pack lookup, model loading and the preview service on real folders and zip
 * archives in test folders. The helpers turn a table of paths and contents into a pack, and stack
 * several such packs from bottom to top. Each pack writes a different text in place of the same
 * picture, so the text that comes back tells which pack was used. The later tests build a small
 * game folder with one instance and drive the service through pack changes and game starts.
 */
import { EventEmitter } from 'node:events'
import { mkdir, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { ZipTask } from '#runtime/core/tasks/ZipTask'
import type { LaunchService } from '#runtime/game/launch/LaunchService'
import type { InstanceService } from '#runtime/instances/InstanceService'
import { createTestApp } from '#tests/support/createTestApp'
import { createTestFolder } from '#tests/support/folders'
import { ResourcePackPreviewService } from '../../instances/ResourcePackPreviewService.ts'
import { ModelLoader } from './ModelLoader.ts'
import { ResourceLocation } from './ResourceLocation.ts'
import { ResourcePack } from './ResourcePack.ts'
import { ResourcePackStack } from './ResourcePackStack.ts'

/**
 * Maps a path within a pack to the content of the file.
 */
type Files = Record<string, string | object>

/**
 * Strings are written unchanged, so that a test can put a mark in front of JSON or use plain text
 * as a picture. Objects become JSON.
 */
const toText = (content: string | object) => (typeof content === 'string' ? content : JSON.stringify(content))

async function createPack(files: Files, root = createTestFolder()) {
  for (const [name, content] of Object.entries(files)) {
    // Writing a file does not create its folder. With `recursive`, a folder that already exists
    // from an earlier file is no error.
    await mkdir(dirname(join(root, name)), { recursive: true })
    await writeFile(join(root, name), toText(content))
  }
  // The folder is returned because callers that pass none have no other way to learn where the
  // pack is.
  return root
}

/**
 * Writes the files as a zip archive. The entries are added before the task starts, and the archive
 * can be opened once the wait is over.
 */
async function createArchive(path: string, files: Files) {
  const task = new ZipTask(path)
  for (const [name, content] of Object.entries(files)) task.addBuffer(Buffer.from(toText(content)), name)
  await task.startAndWait()
}

/**
 * Builds a stack in which the last argument is the uppermost pack. The packs are added one after
 * the other, because `addResourcePack` appends its entry only after reading the pack; in parallel,
 * the order could change.
 */
async function createStack(...packs: Files[]) {
  const stack = new ResourcePackStack()
  for (const files of packs) await stack.addResourcePack(await ResourcePack.open(await createPack(files)))
  return stack
}

/**
 * Gives the path within a pack: `stone` becomes `assets/minecraft/models/block/stone.json`.
 */
const model = (name: string) => `assets/minecraft/models/block/${name}.json`
const texture = (name: string) => `assets/minecraft/textures/block/${name}.png`

test('names tell where a pack has a file', () => {
  // Covers the edge cases of names: a missing or empty domain becomes `minecraft`, a third part
  // after a colon is dropped, and a prefix that the path already has is not added twice.
  const cases: [unknown, string][] = [
    [ResourceLocation.deconstruct('stone'), 'minecraft:stone'],
    [ResourceLocation.deconstruct(':stone'), 'minecraft:stone'],
    [ResourceLocation.deconstruct('a:b:c'), 'a:b'],
    [ResourceLocation.deconstruct('stone', 'block'), 'minecraft:block/stone'],
    [ResourceLocation.deconstruct('block/stone', 'block/'), 'minecraft:block/stone'],
    [ResourceLocation.ofBlockModelPath('stone'), 'minecraft:models/block/stone.json'],
    [ResourceLocation.ofItemModelPath('mod:gear'), 'mod:models/item/gear.json'],
    [ResourceLocation.ofModelPath(new ResourceLocation('mod', 'block/gear')), 'mod:models/block/gear.json'],
    [ResourceLocation.ofTexturePath('mod:item/gear'), 'mod:textures/item/gear.png'],
    [ResourceLocation.ofBlockStatePath('stone'), 'minecraft:blockstates/stone.json'],
    [ResourceLocation.getAssetsPath('mod:a/b.json'), 'assets/mod/a/b.json'],
  ]
  for (const [location, text] of cases) expect(String(location)).toBe(text)
})

// The second pack lies on top. It has no `pack.mcmeta`, and two files that could be taken for the
// metadata of its stone texture.
test('the upper pack wins, with what it says about the file', async () => {
  const stack = await createStack(
    { 'pack.mcmeta': '\ufeff{"pack":{"pack_format":15,"description":"Low"}}', [texture('stone')]: 'low', [texture('lava')]: 'lava' },
    { [texture('stone')]: 'high', [`${texture('stone')}.mcmeta`]: '{"a":1}', 'assets/minecraft/textures/block/stone.mcmeta': '{"a":2}' },
  )
  // The lower pack's description is read in spite of the mark in front of its JSON. The upper pack
  // gets the substitute with format -1 and stays usable.
  expect(stack.allResourcePacks).toEqual([
    { pack_format: 15, description: 'Low' },
    { pack_format: -1, description: '' },
  ])
  const stone = ResourceLocation.ofTexturePath('block/stone')
  // Looks the file up anew at each call, so that the same check shows the effect of the swap.
  const read = async () => (await stack.get(stone))?.read('utf-8')
  expect(await read()).toBe('high')
  // Metadata is stored under the full file name plus `.mcmeta`. The file `stone.mcmeta`, with the
  // value 2, is not used.
  expect(await (await stack.get(stone))!.readMetadata()).toEqual({ a: 1 })
  // Only the lower pack has this texture, so the search goes on past the upper one. Without a
  // metadata file, the result is an empty object.
  expect(await (await stack.get(ResourceLocation.ofTexturePath('block/lava')))!.readMetadata()).toEqual({})
  stack.swap(0, 1)
  expect(await read()).toBe('low')
  expect(() => stack.swap(0, 2)).toThrow('Illegal index')
  // After the swap, the uppermost pack does have a `pack.mcmeta` two folders above
  // `assets/minecraft`. A location that climbs out of the assets still finds nothing.
  expect(await stack.get(new ResourceLocation('minecraft', '../../pack.mcmeta'))).toBeUndefined()
  expect(stack.remove(5)).toBeUndefined()
  // Index 1 is now the pack that was added first.
  expect(stack.remove(1)?.domains).toEqual(['minecraft'])
})

// The child's `side` replaces the parent's `block/dirt`, while `particle` and `elements` come from
// the parent.
test('a model takes over what it lacks; its own textures count', async () => {
  const stack = await createStack({
    [model('cube')]: { ambientocclusion: true, elements: [{ from: [0, 0, 0] }], textures: { particle: '#all', side: 'block/dirt' }, display: {} },
    [model('stone')]: {
      parent: 'block/cube',
      ambientocclusion: false,
      textures: { all: 'block/stone', side: '#all', top: '#none', crop: '#crop', odd: {} },
      extra: 1,
    },
    [texture('stone')]: 'picture',
  })
  const loader = new ModelLoader(stack)
  const stone = await loader.loadModel('stone')
  expect(stone).toEqual({
    ambientocclusion: true,
    elements: [{ from: [0, 0, 0] }],
    display: {},
    overrides: [],
    textures: { particle: '#all', side: '#all', all: 'block/stone', top: '#none', crop: '#crop', odd: {} },
    extra: 1,
  })
  // `#all` leads to `block/stone`, the one texture that is loaded. `#none` names nothing, `#crop`
  // names itself, and `odd` is not even a string; none of them yields a texture or stops the
  // loading.
  expect([...loader.textures.keys()]).toEqual(['block/stone'])
  // The short and the full name give the very same object, so the model is not built a second
  // time.
  expect(await loader.loadModel('minecraft:block/stone')).toBe(stone)
})

test('models that lack a parent or go in a circle are errors', async () => {
  const loader = new ModelLoader(
    await createStack({
      [model('orphan')]: { parent: 'block/gone' },
      [model('hen')]: { parent: 'block/egg' },
      [model('egg')]: { parent: 'block/hen' },
    }),
  )
  // The message has the parent's name as the child wrote it, and the location where it was looked
  // up.
  await expect(loader.loadModel('orphan')).rejects.toThrow('Model block/gone (minecraft:models/block/gone.json) not found')
  await expect(loader.loadModel('hen')).rejects.toThrow('is a parent of itself')
  // A model whose parents fail is not kept either, so no half-finished model remains in the
  // loader.
  expect(loader.models.size).toBe(0)
})

/**
 * Sets up a service with three sources of the stone texture: the game's archive, a zip pack and a
 * folder pack. Only the game's archive has the model and the block states.
 */
async function createService() {
  const { app, logger } = createTestApp()
  const root = createTestFolder()
  const instance = join(root, 'instances/one')
  const block = { [model('stone')]: { textures: { all: 'block/stone' } }, [texture('stone')]: 'game' }
  const blockStates = { 'assets/minecraft/blockstates/stone.json': { variants: {} } }
  await createArchive(join(root, 'versions/1.20.1/1.20.1.jar'), { ...block, ...blockStates })
  await createArchive(join(instance, 'resourcepacks/Zip.zip'), { [texture('stone')]: 'zip' })
  await createPack({ [texture('stone')]: 'folder' }, join(instance, 'resourcepacks/Folder'))
  // The service learns from this state that the instance runs 1.20.1, which leads it to the game's
  // archive.
  const instances = { getSharedInstancesState: async () => ({ all: { [instance]: { runtime: { minecraft: '1.20.1' } } } }) }
  const launch = new EventEmitter()
  const getPath = (...parts: string[]) => join(root, ...parts)
  const service = new ResourcePackPreviewService(app, getPath, instances as unknown as InstanceService, launch as LaunchService)
  // Loads the model and turns the picture's data URL back into text: `data:image/png;base64,emlw`
  // becomes `zip`.
  const getTexture = async () => {
    const { url } = (await service.loadModel('stone')).textures['block/stone']
    return Buffer.from(url.replace('data:image/png;base64,', ''), 'base64').toString()
  }
  return { service, instance, launch, logger, getTexture }
}

test('blocks look as the packs of the instance draw them, whatever changes', async () => {
  const { service, instance, logger, getTexture } = await createService()
  // Packs are listed from bottom to top. The first and the last step leave out `vanilla`, yet the
  // model, which only the game has, must still be found.
  const steps: [packs: string[], picture: string][] = [
    [['file/Zip.zip'], 'zip'],
    [['vanilla', 'file/Zip.zip', 'file/Folder'], 'folder'],
    [['vanilla', 'file/Folder', 'file/Zip.zip'], 'zip'],
    [['file/Zip.zip', 'vanilla'], 'game'],
    [[], 'game'],
  ]
  // All steps use one service, so each update starts from the packs of the step before.
  for (const [packs, picture] of steps) {
    await service.updateResourcePacks(instance, packs)
    expect(await getTexture(), packs.join()).toBe(picture)
  }
  const lines = logger.log.mock.calls.map(([line]) => String(line))
  // Five updates load three packs: the game, the zip and the folder. A pack that stays in the list
  // is not opened again when its position changes.
  expect(lines.filter((line) => line.startsWith('Load new resource pack'))).toHaveLength(3)
  // An empty list and `vanilla` alone mean the same packs, so nothing has to be done.
  await service.updateResourcePacks(instance, ['vanilla'])
  expect(logger.log).toHaveBeenCalledWith('The resource pack content not changed')

  await expect(service.updateResourcePacks(instance, ['file/gone.zip'])).rejects.toMatchObject({ code: 'ENOENT' })
  await expect(service.updateResourcePacks(instance, ['file/../../../secret'])).rejects.toThrow()
  // Both failed updates leave the earlier packs in place.
  expect(await getTexture()).toBe('game')
})

test('the blocks of the game are read once; the start of a game lets go of all packs', async () => {
  const { service, instance, launch, getTexture } = await createService()
  // Block states come from the game's archive, which is not loaded before the first update.
  await expect(service.getBlockStates('1.20.1')).rejects.toMatchObject({ name: 'GamePackMissingError' })
  await service.updateResourcePacks(instance, [])
  const states = await service.getBlockStates('1.20.1')
  expect(states).toEqual([{ name: 'stone.json', variants: {} }])
  // `toBe` demands the same array, not an equal one: the second call does not read the archive
  // again.
  expect(await service.getBlockStates('1.20.1')).toBe(states)
  // The start event empties the stack, so the model cannot be found until the next update.
  launch.emit('minecraft-start')
  await expect(getTexture()).rejects.toThrow('not found')

  // The update loads the game's pack again. The second start event does not take it away: the
  // texture can still be read.
  await service.updateResourcePacks(instance, [])
  launch.emit('minecraft-start')
  expect(await getTexture()).toBe('game')
})
