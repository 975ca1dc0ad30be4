import { writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import { parseShaderOptions, type ShaderOptions } from '#shared/instances/shaderOptions'
import type { EditShaderOptions, InstanceOptionsServiceMethods, ReplacePacks } from '#shared/services/InstanceOptionsService'
import { InstanceOptionsServiceKey } from '#shared/services/keys'
import { getInstanceGameOptionKey } from '#shared/services/stateKeys'
import { GameOptionsState, getShownOptions, type GameOptions } from '#shared/state/GameOptionsState'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { Inject } from '../core/registry/Inject.ts'
import { kGameDataPath, LauncherAppKey, type PathResolver } from '../core/registry/keys.ts'
import { AbstractService } from '../core/services/AbstractService.ts'
import { ExposeServiceKey } from '../core/services/ExposeServiceKey.ts'
import { Lock } from '../core/services/Lock.ts'
import { requireString } from '../core/services/requireArgument.ts'
import { ServiceStateManager } from '../core/state/ServiceStateManager.ts'
import { hardLinkFiles, isHardLinked, unHardLinkFiles } from '../files/links.ts'
import { requireFolder } from '../files/makeFolder.ts'
import { exists, handleOnlyExists } from '../files/presence.ts'
import { readSmallText } from '../files/readSmallText.ts'
import { replaceContent } from '../files/replaceContent.ts'
import { replaceFile } from '../files/replaceFile.ts'
import { LaunchService } from '../game/launch/LaunchService.ts'
import { LockKey } from '../game/versions/LockKey.ts'
import { parseGameOptions, setGameOptions } from './gameOptions.ts'
import { setOptionLines } from './optionLines.ts'
import { parseProperties, setProperties } from './properties.ts'
import { renameChosenPacks } from './renameChosenPacks.ts'
import { watchFiles } from './watchFiles.ts'

const OPTIONS = 'options.txt'
/** Options from a modpack for one of these mods, which copies them to `options.txt` if that file does not exist. */
const DEFAULT_OPTIONS = ['yosby', 'yosbr', 'defaultoptions'].map((mod) => `config/${mod}/${OPTIONS}`)
const SHADER_OPTIONS = 'optionsshaders.txt'
const IRIS_OPTIONS = 'config/iris.properties'
const OCULUS_OPTIONS = 'config/oculus.properties'
const SERVER_PROPERTIES = 'server/server.properties'
const EULA = 'server/eula.txt'

/** Lock for edits of options: each edit reads a file and writes it again, so two at once would lose a change. */
const getOptionsLock = (instance: string | { instancePath: string }) => `options/${typeof instance === 'string' ? instance : instance.instancePath}`

@ExposeServiceKey(InstanceOptionsServiceKey)
export class InstanceOptionsService extends AbstractService implements InstanceOptionsServiceMethods {
  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(kGameDataPath) private readonly getPath: PathResolver,
    @Inject(ServiceStateManager) private readonly states: ServiceStateManager,
  ) {
    super(app)
  }

  /** Called before each launch. Creates missing options with the system's language, as the game would start in English. */
  async getGameOptions(instancePath: string): Promise<GameOptions> {
    requireString(instancePath)
    // An unreadable file counts as existing, so that it is not replaced.
    const text = await readOptions(instancePath).catch(() => ' ')
    if (text) return this.#parse(text)
    // Shared options are an empty file until a game starts with them. Append, as another game may write at the same time.
    const flag = text === undefined ? 'wx' : 'a'
    await writeFile(join(instancePath, OPTIONS), `lang:${this.#getLanguage()}\n`, { flag }).catch(handleOnlyExists)
    return {}
  }

  @Lock(getOptionsLock)
  async editGameSetting({ instancePath, ...options }: GameOptions & { instancePath: string }) {
    requireString(instancePath)
    const path = join(instancePath, OPTIONS)
    // Wait for a running install: if it brings options, they would be skipped because of this file, or would replace it.
    if (!(await exists(path))) await this.mutex.of(LockKey.instance(instancePath)).waitForUnlock()
    const current = await readOptions(instancePath)
    if (options.lang) options.lang = options.lang.toLowerCase().replace('-', '_')
    const { text, changes } = setGameOptions(current ?? '', !current ? { lang: this.#getLanguage(), ...options } : options)
    if (Object.keys(changes).length === 0) return
    this.log(`Edit gamesetting: ${JSON.stringify(changes, undefined, 2)} to ${path}`)
    await replaceContent(path, text)
    this.#getState(instancePath)?.gameOptionsSet(changes)
  }

  async getShaderOptions(instancePath: string): Promise<ShaderOptions> {
    requireString(instancePath)
    return parseShaderOptions(await readIfPresent(instancePath, SHADER_OPTIONS).catch(() => ''))
  }

  @Lock(getOptionsLock)
  async editShaderOptions({ instancePath, shaderPack }: EditShaderOptions) {
    await editFile(instancePath, SHADER_OPTIONS, (text) => setOptionLines(text, '=', { shaderPack }))
    this.#getState(instancePath)?.shaderPackSet(shaderPack)
  }

  async getIrisShaderOptions(instancePath: string): Promise<Partial<ShaderOptions>> {
    return parseProperties(await readIfPresent(instancePath, IRIS_OPTIONS))
  }

  @Lock(getOptionsLock)
  async editIrisShaderOptions({ instancePath, shaderPack }: EditShaderOptions) {
    await editProperties(instancePath, IRIS_OPTIONS, choosePack(shaderPack))
  }

  async getOculusShaderOptions(instancePath: string): Promise<Partial<ShaderOptions>> {
    return parseProperties(await readIfPresent(instancePath, OCULUS_OPTIONS))
  }

  @Lock(getOptionsLock)
  async editOculusShaderOptions({ instancePath, shaderPack }: EditShaderOptions) {
    await editProperties(instancePath, OCULUS_OPTIONS, choosePack(shaderPack))
  }

  @Lock(getOptionsLock)
  async replacePacks({ instancePath, folder, files, successor }: ReplacePacks) {
    requireString(instancePath)
    const names = new Map(files.map((file) => [basename(file), basename(successor)]))
    await renameChosenPacks(instancePath, { [folder]: names })
    const state = this.#getState(instancePath)
    state?.gameOptionsSet(await this.#readShownOptions(instancePath))
    state?.shaderPackSet((await this.getShaderOptions(instancePath)).shaderPack)
  }

  async getServerProperties(instancePath: string) {
    return parseProperties(await readIfPresent(instancePath, SERVER_PROPERTIES).catch(() => ''))
  }

  @Lock(getOptionsLock)
  async setServerProperties(instancePath: string, properties: Record<string, unknown>) {
    const texts = Object.entries(properties).map(([name, value]) => [name, `${value}`])
    await editProperties(instancePath, SERVER_PROPERTIES, Object.fromEntries(texts))
  }

  async getEULA(instancePath: string) {
    return (await readIfPresent(instancePath, EULA).catch(() => '')).includes('eula=true')
  }

  async setEULA(instancePath: string, value: boolean) {
    requireString(instancePath)
    await requireFolder(instancePath)
    await replaceFile(join(instancePath, EULA), `eula=${!!value}`)
    this.#getState(instancePath)?.eulaSet(!!value)
  }

  async isGameOptionsLinked(instancePath: string) {
    requireString(instancePath)
    return isHardLinked(this.getPath(OPTIONS), join(instancePath, OPTIONS))
  }

  @Lock(getOptionsLock)
  async linkGameOptions(instancePath: string) {
    requireString(instancePath)
    // A running game would overwrite the shared options with those that it has read at its start.
    if (await (await this.app.registry.getIfPresent(LaunchService))?.isParked(instancePath)) {
      throw new AnyError('InstanceInUseError', `The game in ${instancePath} is running. End it first.`)
    }
    await hardLinkFiles(this.getPath(OPTIONS), join(instancePath, OPTIONS))
  }

  @Lock(getOptionsLock)
  async unlinkGameOptions(instancePath: string) {
    requireString(instancePath)
    await unHardLinkFiles(this.getPath(OPTIONS), join(instancePath, OPTIONS))
  }

  async watch(instancePath: string) {
    requireString(instancePath)
    return this.states.registerOrGet<GameOptionsState>(getInstanceGameOptionKey(instancePath), async ({ doAsyncOperation }) => {
      const state = new GameOptionsState()
      const readOptionsAgain = async () => state.gameOptionsSet(await this.#readShownOptions(instancePath))
      const readers: Record<string, () => Promise<void>> = {
        ...Object.fromEntries([OPTIONS, ...DEFAULT_OPTIONS].map((file) => [file, readOptionsAgain])),
        [SHADER_OPTIONS]: async () => state.shaderPackSet((await this.getShaderOptions(instancePath)).shaderPack),
        [EULA]: async () => state.eulaSet(await this.getEULA(instancePath)),
      }
      const read = (file: string) => doAsyncOperation(readers[file]!()).catch((error) => this.warn(`Fail to read ${file} of ${instancePath}`, error))

      await Promise.all(Object.keys(readers).map(read))
      this.log(`Start to watch instance ${OPTIONS} in ${instancePath}`)
      const watcher = watchFiles(instancePath, Object.keys(readers), read, this.error)
      return [state, () => watcher.close()]
    })
  }

  async showOptionsFileInFolder(instancePath: string) {
    await this.#show(instancePath, OPTIONS)
  }

  async showShaderOptionsInFolder(instancePath: string) {
    await this.#show(instancePath, SHADER_OPTIONS)
  }

  /** Unlike `getGameOptions`, never creates the file, as an install may still be running. */
  async #readShownOptions(instancePath: string) {
    const text = await readOptions(instancePath).catch(() => '')
    // If the user deletes the options, the game starts without resource packs.
    return text === undefined ? { resourcePacks: [] } : getShownOptions(this.#parse(text))
  }

  /** State of the instance's options, if a page watches them. Edits update it at once, before the file is read again. */
  #getState(instancePath: string) {
    return this.states.get<GameOptionsState>(getInstanceGameOptionKey(instancePath))
  }

  async #show(instancePath: string, file: string) {
    requireString(instancePath)
    const path = join(instancePath, file)
    if (await exists(path)) this.app.shell.showItemInFolder(path)
    else await this.app.shell.openDirectory(instancePath)
  }

  #parse(text: string): GameOptions {
    const options = parseGameOptions(text)
    if ('resourcePacks' in options) options.resourcePacks = this.#toPackList(options.resourcePacks)
    return options
  }

  #toPackList(value: unknown): string[] {
    try {
      const packs = typeof value === 'string' ? JSON.parse(value) : value
      if (Array.isArray(packs)) return packs
    } catch {
      // The list of packs is not JSON. This is reported below, like any other value that is no list.
    }
    this.error(new AnyError('InvalidOptionsResourcePacks', `${value}`))
    return []
  }

  /** The system's language, such as "pt_BR". Games up to 1.10 need the country in capitals. */
  #getLanguage() {
    return this.app.host.getLocale().replace('-', '_')
  }
}

/** Text of `options.txt`, or of the file that a mod will copy there. Undefined if neither exists. */
async function readOptions(instancePath: string): Promise<string | undefined> {
  for (const file of [OPTIONS, ...DEFAULT_OPTIONS]) {
    const text = await readSmallText(join(instancePath, file))
    if (text !== undefined) return text
  }
  return undefined
}

async function readIfPresent(instancePath: string, file: string): Promise<string> {
  requireString(instancePath)
  return (await readSmallText(join(instancePath, file))) ?? ''
}

/** Edits a file of options. Creates it if it is missing, but rejects if it cannot be read, as its other options would be lost. */
async function editFile(instancePath: string, file: string, edit: (text: string) => string) {
  await requireFolder(instancePath)
  await replaceFile(join(instancePath, file), edit(await readIfPresent(instancePath, file)))
}

const editProperties = (instancePath: string, file: string, values: Record<string, string | undefined>) =>
  editFile(instancePath, file, (text) => setProperties(text, values))

/** Iris and Oculus also store whether shaders are enabled. Choosing a pack enables them. */
const choosePack = (shaderPack: string) => (shaderPack ? { shaderPack, enableShaders: 'true' } : { shaderPack: undefined })
