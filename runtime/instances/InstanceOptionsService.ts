import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import { parseShaderOptions, type ShaderOptions } from '#shared/instances/shaderOptions'
import type { InstanceOptionsServiceMethods } from '#shared/services/InstanceOptionsService'
import { InstanceOptionsServiceKey } from '#shared/services/keys'
import type { GameOptions } from '#shared/state/GameOptionsState'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { Inject } from '../core/registry/Inject.ts'
import { LauncherAppKey } from '../core/registry/keys.ts'
import { AbstractService } from '../core/services/AbstractService.ts'
import { ExposeServiceKey } from '../core/services/ExposeServiceKey.ts'
import { requireString } from '../core/services/requireArgument.ts'
import { ENOENT_ERROR, exists, handleOnlyExists, handleOnlyNotFound, isSystemError } from '../files/presence.ts'
import { parseGameOptions } from './gameOptions.ts'
import { parseProperties } from './properties.ts'

type Readers = 'getGameOptions' | 'getShaderOptions' | 'getIrisShaderOptions' | 'getOculusShaderOptions'

@ExposeServiceKey(InstanceOptionsServiceKey)
export class InstanceOptionsService extends AbstractService implements Pick<InstanceOptionsServiceMethods, Readers> {
  constructor(@Inject(LauncherAppKey) app: LauncherApp) {
    super(app)
  }

  async getGameOptions(instancePath: string): Promise<GameOptions> {
    requireString(instancePath)
    const path = join(instancePath, 'options.txt')
    try {
      const options = parseGameOptions(await readFile(path, 'utf8'))
      if ('resourcePacks' in options) options.resourcePacks = this.#toPackList(options.resourcePacks)
      return options
    } catch (error) {
      const isNew = isSystemError(error, ENOENT_ERROR) && !(await hasDefaultOptions(instancePath))
      if (isNew) await this.#writeLanguage(path)
      return {}
    }
  }

  async getShaderOptions(instancePath: string): Promise<ShaderOptions> {
    requireString(instancePath)
    return parseShaderOptions(await readFile(join(instancePath, 'optionsshaders.txt'), 'utf8').catch(() => ''))
  }

  async getIrisShaderOptions(instancePath: string): Promise<Partial<ShaderOptions>> {
    return readModOptions(instancePath, 'iris.properties')
  }

  async getOculusShaderOptions(instancePath: string): Promise<Partial<ShaderOptions>> {
    return readModOptions(instancePath, 'oculus.properties')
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

  /** The game would start in English. */
  async #writeLanguage(path: string) {
    const language = this.app.host.getLocale().replace('-', '_')
    await writeFile(path, `lang:${language}\n`, { flag: 'wx' }).catch(handleOnlyExists)
  }
}

/** Some modpacks bring options that a mod puts in place at the first start, unless there are any. */
async function hasDefaultOptions(instancePath: string): Promise<boolean> {
  const files = ['yosby', 'yosbr'].map((mod) => join(instancePath, 'config', mod, 'options.txt'))
  return (await Promise.all(files.map(exists))).includes(true)
}

async function readModOptions(instancePath: string, name: string): Promise<Partial<ShaderOptions>> {
  requireString(instancePath)
  return parseProperties((await readFile(join(instancePath, 'config', name), 'utf8').catch(handleOnlyNotFound)) ?? '')
}
