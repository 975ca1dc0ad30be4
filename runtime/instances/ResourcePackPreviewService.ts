/*
 * Keeps a stack of opened resource packs and reads block models, textures and block states from it
 * for a preview. Pack names are first resolved to paths, then the stack is brought in line with
 * them, and models and block states are read from what is loaded. The stack, the model loader and
 * the block state cache are shared, so the methods that use them run under one lock. Block states
 * can be read only after the game's jar is on the stack.
 */
import { isDeepStrictEqual } from 'node:util'
import { AnyError, InternalError } from '#shared/exceptions/AnyError'
import { ResourcePackPreviewServiceKey } from '#shared/services/keys'
import type { BlockStates, ResourcePackPreviewServiceMethods } from '#shared/services/ResourcePackPreviewService'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { Inject } from '../core/registry/Inject.ts'
import { kGameDataPath, LauncherAppKey, type PathResolver } from '../core/registry/keys.ts'
import { AbstractService } from '../core/services/AbstractService.ts'
import { ExposeServiceKey } from '../core/services/ExposeServiceKey.ts'
import { Lock } from '../core/services/Lock.ts'
import { parseJson } from '../files/parseJson.ts'
import { ModelLoader } from '../formats/resourcePacks/ModelLoader.ts'
import { ResourcePack } from '../formats/resourcePacks/ResourcePack.ts'
import { ResourcePackStack } from '../formats/resourcePacks/ResourcePackStack.ts'
import { LaunchService } from '../game/launch/LaunchService.ts'
import { MinecraftFolder } from '../game/versions/MinecraftFolder.ts'
import { InstanceService } from './InstanceService.ts'

/** Name of the game's own resource pack, which is the game's jar. */
const VANILLA = 'vanilla'
const BLOCK_STATES = 'assets/minecraft/blockstates'
const PREVIEW_LOCK = 'resourcepack-preview'

@ExposeServiceKey(ResourcePackPreviewServiceKey)
export class ResourcePackPreviewService extends AbstractService implements ResourcePackPreviewServiceMethods {
  readonly #stack = new ResourcePackStack()
  #models = new ModelLoader(this.#stack)
  #blockStates?: { gameVersion: string; list: BlockStates[] }
  /** Whether a page has asked for the game's block states since the last launch. */
  #active = false

  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(kGameDataPath) private readonly getPath: PathResolver,
    @Inject(InstanceService) private readonly instances: InstanceService,
    @Inject(LaunchService) launch: LaunchService,
  ) {
    super(app)
    // Close the packs at a launch: the game needs the memory, and on Windows, open files cannot be changed.
    launch.on('minecraft-start', () => this.mutex.of(PREVIEW_LOCK).runExclusive(() => this.#reset()))
  }

  async getResourcePackPath(instancePath: string, packName: string) {
    // Only a leading "file/" is dropped, so "file/stones.zip" becomes "stones.zip" in the
    // instance's own folder.
    if (packName !== VANILLA) return new MinecraftFolder(instancePath).getResourcePack(packName.replace(/^file\//, ''))
    const { all } = await this.instances.getSharedInstancesState()
    const instance = all[instancePath]
    if (!instance) throw new AnyError('InstanceNotFoundError', `There is no instance in ${instancePath}`)
    // The game's jar is looked up under the launcher's data folder, by the instance's Minecraft
    // version.
    return new MinecraftFolder(this.getPath()).getVersionJar(instance.runtime.minecraft)
  }

  @Lock(PREVIEW_LOCK)
  async loadResourcePack(path: string) {
    await this.#addResourcePack(path)
  }

  @Lock(PREVIEW_LOCK)
  async updateResourcePacks(instancePath: string, packNames: string[]) {
    // The game's pack goes first if the caller left it out, and the set drops repeated names:
    // ["a", "a"] becomes ["vanilla", "a"].
    const names = new Set(packNames.includes(VANILLA) ? packNames : [VANILLA, ...packNames])
    const wanted = await Promise.all([...names].map((name) => this.getResourcePackPath(instancePath, name)))
    this.log(`Load resource packs to preview: [${packNames.join(', ')}]`)
    const { list } = this.#stack
    const isLoaded = (path: string) => list.some((entry) => entry.path === path)
    // The order counts too: the same packs in another sequence are arranged anew below.
    if (
      isDeepStrictEqual(
        wanted,
        list.map(({ path }) => path),
      )
    ) {
      this.log('The resource pack content not changed')
      return
    }

    for (const path of wanted) {
      if (isLoaded(path)) {
        this.log(`Use cached resource pack: ${path}`)
      } else {
        await this.#addResourcePack(path)
        this.log(`Load new resource pack: ${path}`)
      }
    }
    const loaded = this.#stack.clear()
    // This relies on `list` still being the stack's own array after `clear()`. The loop above has
    // given each wanted path an entry, so `find` has a match.
    list.push(...wanted.map((path) => loaded.find((entry) => entry.path === path)!))
    // Packs no longer wanted are closed here. With v, a, b loaded and v, b, c wanted, c is opened,
    // the list becomes v, b, c, and a is closed.
    for (const entry of loaded) if (!list.includes(entry)) entry.source.fs.close()
    // Needed even if no pack was added, because removing or reordering packs can also change how a
    // model looks.
    this.#models = new ModelLoader(this.#stack)
  }

  @Lock(PREVIEW_LOCK)
  async loadModel(name: string) {
    this.log(`Load model ${name}`)
    const model = await this.#models.loadModel(name)
    const textures: Record<string, { url: string }> = {}
    for (const [path, texture] of this.#models.textures) {
      // Textures without content are left out. The others are embedded as data URLs, so the
      // receiver needs no access to the pack.
      const picture = await texture.read('base64')
      if (picture) textures[path] = { url: `data:image/png;base64,${picture}` }
    }
    return { model, textures }
  }

  @Lock(PREVIEW_LOCK)
  async getBlockStates(gameVersion: string) {
    if (this.#blockStates?.gameVersion === gameVersion) {
      const { list } = this.#blockStates
      this.log(`Use cached ${list.length} blockstates from ${gameVersion}.jar`)
      return list
    }
    this.#active = true
    const jar = this.#stack.list.find(({ path }) => path?.endsWith('.jar'))
    if (!jar) throw new InternalError('GamePackMissingError', 'The blocks of the game are unknown until its own resource pack is loaded')
    const { fs } = jar.source
    // The file name is set after the parsed content, so it wins over a `name` in the JSON.
    const read = async (name: string): Promise<BlockStates> => ({
      ...parseJson(await fs.readFile(fs.join(BLOCK_STATES, name), 'utf-8')),
      name,
    })
    const list = await Promise.all((await fs.listFiles(BLOCK_STATES)).map(read))
    // Stored only once all files are read. If one fails, the cache stays as it was and the next
    // call tries again.
    this.#blockStates = { gameVersion, list }
    this.log(`Read ${list.length} blockstates from ${gameVersion}.jar`)
    return list
  }

  /**
   * Takes no lock itself, so callers must hold it. The opened pack belongs to this method until
   * the stack accepts it, hence the close on failure. The path is set on the entry because
   * `updateResourcePacks` finds loaded packs by it.
   */
  async #addResourcePack(path: string) {
    const pack = await ResourcePack.open(path)
    try {
      const entry = await this.#stack.addResourcePack(pack)
      entry.path = path
    } catch (error) {
      pack.fs.close()
      throw error
    }
    // Models that were loaded before may look different with the new pack.
    this.#models = new ModelLoader(this.#stack)
  }

  #reset() {
    if (!this.#active) return
    this.#active = false
    for (const { source } of this.#stack.clear()) source.fs.close()
    this.#blockStates = undefined
    this.#models = new ModelLoader(this.#stack)
  }
}
