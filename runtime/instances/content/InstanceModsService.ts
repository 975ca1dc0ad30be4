import { lstat, readdir, stat, unlink } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import { getSwitchedPath, isModPath, isOff } from '#shared/instances/switchedMods'
import { CurseforgeV1Client } from '#shared/market/CurseforgeV1Client'
import { ModrinthV2Client } from '#shared/market/ModrinthV2Client'
import type { Resource } from '#shared/resources/Resource'
import type { InstanceFilesOptions, InstanceModsServiceMethods } from '#shared/services/InstanceContentService'
import { InstanceModsServiceKey } from '#shared/services/keys'
import { getInstanceModStateKey } from '#shared/services/stateKeys'
import type { ResourceState } from '#shared/state/ResourceState'
import { ExposeServiceKey } from '../../core/services/ExposeServiceKey.ts'
import { requireString } from '../../core/services/requireArgument.ts'
import { isSamePath } from '../../files/isSamePath.ts'
import { getLinkTarget } from '../../files/links.ts'
import { makeFolder } from '../../files/makeFolder.ts'
import { EEXIST_ERROR, exists, handleOnlyNotFound, readdirIfPresent } from '../../files/presence.ts'
import { rename } from '../../files/rename.js'
import type { FileSystem } from '../../formats/fileSystem/FileSystem.ts'
import { CURSEFORGE_API_KEY } from '../../network/services.ts'
import { getFiles } from '../../resources/files.ts'
import type { ResourceMetadataUpdate } from '../../resources/ResourceContext.ts'
import { kResourceWorker } from '../../resources/ResourceWorker.ts'
import { findBackupFolder } from '../findBackupFolder.ts'
import { requireModFolders } from '../requireModFolders.ts'
import { AbstractInstanceDomainService } from './AbstractInstanceDomainService.ts'
import { findCurseforgeFiles, findModrinthVersions } from './findMarketFiles.ts'
import { forEachFile } from './forEachFile.ts'

/** Names that only mods have. The content is not always enough: old mods have no metadata, and some add-ons no code. */
const MOD_NAME = /\.(jar|litemod)(\.disabled)?$/i

@ExposeServiceKey(InstanceModsServiceKey)
export class InstanceModsService extends AbstractInstanceDomainService implements InstanceModsServiceMethods {
  readonly domain = 'mods'
  /** CurseForge's fingerprints of mods, by SHA-1. Computing one requires reading the whole file. */
  readonly #fingerprints = new Map<string, number>()

  protected canUse = async (files: FileSystem, path: string) => files.type === 'zip' && (MOD_NAME.test(path) || (await hasCode(files)))

  async refreshMetadata(instancePath: string) {
    requireString(instancePath)
    const state = this.states.get<ResourceState>(getInstanceModStateKey(instancePath))
    if (!state) return ['Modrinth', 'CurseForge']
    await state.revalidate()
    const files = state.files.filter(({ hash, isDirectory }) => hash && !isDirectory)
    const { registry } = this.app

    const lookUp = async (market: string, unknown: Resource[], find: () => Promise<ResourceMetadataUpdate[]>) => {
      try {
        if (unknown.length > 0) await this.resources.updateMetadata(await find())
        return []
      } catch (error) {
        this.error(error as Error)
        return [market]
      }
    }
    const modrinth = files.filter(({ metadata }) => !metadata.modrinth)
    // CurseForge rejects requests without an API key.
    const curseforge = CURSEFORGE_API_KEY ? files.filter(({ metadata }) => !metadata.curseforge) : []
    const answers = await Promise.all([
      lookUp('Modrinth', modrinth, async () => findModrinthVersions(modrinth, await registry.get(ModrinthV2Client))),
      lookUp('CurseForge', curseforge, async () => findCurseforgeFiles(curseforge, await registry.get(CurseforgeV1Client), this.#getFingerprint, this.logger)),
    ])
    return answers.flat()
  }

  async enable({ files, path }: InstanceFilesOptions) {
    requireString(path)
    this.log(`Enable ${files.length} mods from ${path}`)
    await this.#rename(path, files, 'enable', (file) => (isOff({ path: file }) ? getSwitchedPath(file) : undefined))
  }

  async disable({ files, path }: InstanceFilesOptions) {
    requireString(path)
    this.log(`Disable ${files.length} mods from ${path}`)
    await this.#rename(path, files, 'disable', (file) => (isOff({ path: file }) ? undefined : getSwitchedPath(file)))
  }

  async installToServerInstance({ files, path }: InstanceFilesOptions) {
    requireString(path)
    this.log(`Install ${files.length} mods to server instance at ${path}`)
    await requireModFolders(path)
    const server = join(path, 'server')
    const folder = join(server, this.domain)
    // Some users link the server's mods to those of the game. These must not be deleted.
    if (await getLinkTarget(folder)) await unlink(folder)
    const backup = join(await findBackupFolder(path), 'server', this.domain)
    // Delete old mods last, as some of them may be among the new ones.
    const installed = new Set(await this.putFiles({ files, path: server }, backup))
    for (const name of await readdir(folder)) {
      const file = join(folder, name)
      if (installed.has(file) || !isModPath(`mods/${name}`)) continue
      // A linked mod of the server also exists in the instance. Any other may be the user's only copy, so it is moved to the
      // backups.
      const stats = await lstat(file)
      if (stats.isSymbolicLink() || (stats.isFile() && stats.nlink > 1)) {
        await unlink(file)
      } else {
        await makeFolder(backup)
        await rename(file, join(backup, name))
      }
    }
  }

  async getServerInstanceMods(instancePath: string) {
    requireString(instancePath)
    const folder = join(instancePath, 'server', this.domain)
    const names = await readdirIfPresent(folder)
    const files = names.map(async (fileName) => {
      const stats = await stat(join(folder, fileName)).catch(handleOnlyNotFound)
      return stats ? [{ fileName, ino: stats.ino }] : []
    })
    return (await Promise.all(files)).flat()
  }

  async countMods(instancePath: string) {
    requireString(instancePath)
    const files = await getFiles(join(instancePath, this.domain)).catch(() => [])
    return files.filter(({ isDirectory }) => !isDirectory).length
  }

  async searchInstalled(keyword: string) {
    requireString(keyword)
    return this.resources.getResourcesByKeyword(keyword, `${this.domain}/`)
  }

  /** Fingerprints are cached, as mods that CurseForge does not know are looked up again with every new mod. */
  readonly #getFingerprint = async ({ hash, path }: Resource) => {
    const known = this.#fingerprints.get(hash)
    if (known !== undefined) return known
    const fingerprint = await (await this.app.registry.get(kResourceWorker)).fingerprint(path)
    this.#fingerprints.set(hash, fingerprint)
    return fingerprint
  }

  /**
   * Renames mods of an instance.
   * @param getName returns the new path of a file, or undefined if it needs no rename
   */
  async #rename(instancePath: string, files: string[], action: string, getName: (file: string) => string | undefined) {
    const folder = resolve(instancePath, this.domain)
    const renameFile = async (file: string) => {
      const target = getName(file)
      if (!isSamePath(dirname(resolve(file)), folder)) return this.warn(`Skip to ${action} unmanaged mod file on ${file}!`)
      if (!target) return this.warn(`Skip to ${action} ${action}d mod file on ${file}!`)
      if (await exists(target)) throw Object.assign(new Error(`There is a ${basename(target)} already`), { code: EEXIST_ERROR })
      await this.app.works.assertFree({ changes: [file, target] })
      await rename(file, target)
    }
    await forEachFile(files, renameFile, { name: 'ResourceRenameError', domain: this.domain })
  }
}

/** Distinguishes old mods from worlds, packs and collections of mods, which are archives as well. */
async function hasCode(files: FileSystem) {
  let found = false
  await files.walkFiles('', (path) => void (found ||= path.endsWith('.class')))
  return found
}
