import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import { parseShaderOptions, type ShaderOptions } from '#shared/instances/shaderOptions'
import type { EditShaderOptions, InstanceOptionsServiceMethods } from '#shared/services/InstanceOptionsService'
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
import { ENOENT_ERROR, exists, handleOnlyExists, handleOnlyNotFound, isSystemError } from '../files/presence.ts'
import { replaceContent } from '../files/replaceContent.ts'
import { replaceFile } from '../files/replaceFile.ts'
import { parseGameOptions, setGameOptions } from './gameOptions.ts'
import { InstanceService } from './InstanceService.ts'
import { setOptionLines } from './optionLines.ts'
import { parseProperties, setProperties } from './properties.ts'
import { watchFiles } from './watchFiles.ts'

const OPTIONS = 'options.txt'
const SHADER_OPTIONS = 'optionsshaders.txt'
const IRIS_OPTIONS = 'config/iris.properties'
const OCULUS_OPTIONS = 'config/oculus.properties'
const SERVER_PROPERTIES = 'server/server.properties'
const EULA = 'server/eula.txt'

/** Edits read a file and write it again, so that one must not begin within another. */
const getOptionsLock = (instance: string | { instancePath: string }) =>
  `options/${typeof instance === 'string' ? instance : instance.instancePath}`

@ExposeServiceKey(InstanceOptionsServiceKey)
export class InstanceOptionsService extends AbstractService implements InstanceOptionsServiceMethods {
  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(kGameDataPath) private readonly getPath: PathResolver,
    @Inject(ServiceStateManager) private readonly states: ServiceStateManager,
    @Inject(InstanceService) private readonly instances: InstanceService,
  ) {
    super(app)
  }

  async getGameOptions(instancePath: string): Promise<GameOptions> {
    requireString(instancePath)
    const path = join(instancePath, OPTIONS)
    try {
      const options = parseGameOptions(await readFile(path, 'utf8'))
      if ('resourcePacks' in options) options.resourcePacks = this.#toPackList(options.resourcePacks)
      return options
    } catch (error) {
      const isNew = isSystemError(error, ENOENT_ERROR) && !(await hasDefaultOptions(instancePath))
      // The game would start in English.
      if (isNew) await writeFile(path, `lang:${this.#getLanguage()}\n`, { flag: 'wx' }).catch(handleOnlyExists)
      return {}
    }
  }

  @Lock(getOptionsLock)
  async editGameSetting({ instancePath, ...options }: GameOptions & { instancePath: string }) {
    requireString(instancePath)
    const path = join(instancePath, OPTIONS)
    const current = await readFile(path, 'utf8').catch(handleOnlyNotFound)
    const isNew = current === undefined && !(await hasDefaultOptions(instancePath))
    const { text, changes } = setGameOptions(current ?? '', isNew ? { lang: this.#getLanguage(), ...options } : options)
    if (Object.keys(changes).length === 0) return
    this.log(`Edit gamesetting: ${JSON.stringify(changes, undefined, 2)} to ${path}`)
    await replaceContent(path, text)
    this.#getState(instancePath)?.gameOptionsSet(changes)
  }

  async getShaderOptions(instancePath: string): Promise<ShaderOptions> {
    requireString(instancePath)
    return parseShaderOptions(await readFile(join(instancePath, SHADER_OPTIONS), 'utf8').catch(() => ''))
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
    await editProperties(instancePath, IRIS_OPTIONS, { shaderPack: shaderPack || undefined })
  }

  async getOculusShaderOptions(instancePath: string): Promise<Partial<ShaderOptions>> {
    return parseProperties(await readIfPresent(instancePath, OCULUS_OPTIONS))
  }

  @Lock(getOptionsLock)
  async editOculusShaderOptions({ instancePath, shaderPack }: EditShaderOptions) {
    await editProperties(instancePath, OCULUS_OPTIONS, { shaderPack: shaderPack || undefined })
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
      const readers: Record<string, () => Promise<void>> = {
        [OPTIONS]: async () => state.gameOptionsSet(getShownOptions(await this.getGameOptions(instancePath))),
        [SHADER_OPTIONS]: async () => state.shaderPackSet((await this.getShaderOptions(instancePath)).shaderPack),
        [EULA]: async () => state.eulaSet(await this.getEULA(instancePath)),
      }
      const read = (file: string) =>
        doAsyncOperation(readers[file]!()).catch((error) => this.warn(`Fail to read ${file} of ${instancePath}`, error))

      await Promise.all(Object.keys(readers).map(read))
      this.log(`Start to watch instance ${OPTIONS} in ${instancePath}`)
      const watcher = watchFiles(instancePath, Object.keys(readers), read, this.error)
      const close = () => watcher.close()
      // A file that is gone would be written anew while the instance is deleted.
      this.instances.registerRemoveHandler(instancePath, close)
      return [state, close]
    })
  }

  async showOptionsFileInFolder(instancePath: string) {
    await this.#show(instancePath, OPTIONS)
  }

  async showShaderOptionsInFolder(instancePath: string) {
    await this.#show(instancePath, SHADER_OPTIONS)
  }

  /** Pages see an edit at once, before its file is read again. */
  #getState(instancePath: string) {
    return this.states.get<GameOptionsState>(getInstanceGameOptionKey(instancePath))
  }

  async #show(instancePath: string, file: string) {
    requireString(instancePath)
    const path = join(instancePath, file)
    if (await exists(path)) this.app.shell.showItemInFolder(path)
    else await this.app.shell.openDirectory(instancePath)
  }

  #toPackList(value: unknown): string[] {
    try {
      const packs = typeof value === 'string' ? JSON.parse(value) : value
      if (Array.isArray(packs)) return packs
    } catch {
      // It is no list either.
    }
    this.error(new AnyError('InvalidOptionsResourcePacks', `${value}`))
    return []
  }

  #getLanguage() {
    return this.app.host.getLocale().replace('-', '_')
  }
}

/** Some modpacks bring options that a mod puts in place at the first start, unless there are any. */
async function hasDefaultOptions(instancePath: string): Promise<boolean> {
  const files = ['yosby', 'yosbr'].map((mod) => join(instancePath, 'config', mod, 'options.txt'))
  return (await Promise.all(files.map(exists))).includes(true)
}

async function readIfPresent(instancePath: string, file: string): Promise<string> {
  requireString(instancePath)
  return (await readFile(join(instancePath, file), 'utf8').catch(handleOnlyNotFound)) ?? ''
}

/** Only a missing file counts as empty: one that cannot be read now would lose all its other options. */
async function editFile(instancePath: string, file: string, edit: (text: string) => string) {
  await requireFolder(instancePath)
  await replaceFile(join(instancePath, file), edit(await readIfPresent(instancePath, file)))
}

const editProperties = (instancePath: string, file: string, values: Record<string, string | undefined>) =>
  editFile(instancePath, file, (text) => setProperties(text, values))
