import { InternalError } from '#shared/exceptions/AnyError'
import type { Resource } from '#shared/resources/Resource'
import { ModMetadataServiceKey } from '#shared/services/keys'
import type { ModMetadataServiceMethods } from '#shared/services/ModMetadataService'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { Inject } from '../../core/registry/Inject.ts'
import { LauncherAppKey } from '../../core/registry/keys.ts'
import { AbstractService } from '../../core/services/AbstractService.ts'
import { ExposeServiceKey } from '../../core/services/ExposeServiceKey.ts'
import { kTaskExecutor, type SubmitTask } from '../../core/tasks/keys.ts'
import { checksum } from '../../files/checksum.ts'
import { exists } from '../../files/presence.ts'
import type { DownloadOptions } from '../../network/download/DownloadOptions.ts'
import { DownloadTask } from '../../network/download/DownloadTask.ts'
import { ChecksumValidator } from '../../network/download/validators.ts'
import { kDownloadOptions } from '../../network/keys.ts'
import { FILE_STORAGE } from '../../network/services.ts'
import type { ResourceMetadataUpdate } from '../ResourceContext.ts'
import { ResourceManager } from '../ResourceManager.ts'
import { findKnownFiles, type KnownModsDatabase } from './KnownModsDatabase.ts'

@ExposeServiceKey(ModMetadataServiceKey)
export class ModMetadataService extends AbstractService implements ModMetadataServiceMethods {
  #database?: Promise<KnownModsDatabase>

  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(kTaskExecutor) private readonly submit: SubmitTask,
    @Inject(kDownloadOptions) private readonly downloadOptions: DownloadOptions,
  ) {
    super(app)
  }

  async lookupMapping({ curseforge, modrinth }: { curseforge: number[]; modrinth: string[] }) {
    const rows = await (
      await this.#open()
    )
      .selectFrom('project_mapping')
      .selectAll()
      .where(({ eb, or }) => or([eb('curseforge_project', 'in', curseforge), eb('modrinth_project', 'in', modrinth)]))
      .execute()
    const pairs = rows.map((row) => [row.curseforge_project, row.modrinth_project] as const)
    return {
      curseforge: Object.fromEntries(pairs.filter(([id]) => curseforge.includes(id))),
      modrinth: Object.fromEntries(pairs.filter(([, id]) => modrinth.includes(id)).map(([id, other]) => [other, id])),
    }
  }

  async getMetadataFromSha1s(hashes: string[]) {
    return findKnownFiles(await this.#open(), hashes)
  }

  async getMetadataFromSha1(hash: string) {
    return (await this.getMetadataFromSha1s([hash]))[0]
  }

  async lookupModrinthId(curseforgeId: number) {
    const mapping = (await this.#open()).selectFrom('project_mapping').selectAll().where('curseforge_project', '=', curseforgeId)
    return (await mapping.limit(1).executeTakeFirst())?.modrinth_project
  }

  async lookupCurseforgeId(modrinthId: string) {
    const mapping = (await this.#open()).selectFrom('project_mapping').selectAll().where('modrinth_project', '=', modrinthId)
    return (await mapping.limit(1).executeTakeFirst())?.curseforge_project
  }

  async decorateResources(resources: Resource[]) {
    const updates: ResourceMetadataUpdate[] = []
    for (const { sha1, curseforge, modrinth } of await this.getMetadataFromSha1s(resources.map((resource) => resource.hash))) {
      for (const { metadata } of resources.filter((resource) => resource.hash === sha1)) {
        const news = {
          ...(curseforge && !metadata.curseforge && { curseforge: { projectId: curseforge.id, fileId: curseforge.file } }),
          ...(modrinth && !metadata.modrinth && { modrinth: { projectId: modrinth.id, versionId: modrinth.version } }),
        }
        if (Object.keys(news).length === 0) continue
        Object.assign(metadata, news)
        updates.push({ hash: sha1, metadata: news })
      }
    }
    if (updates.length > 0) await (await this.app.registry.getOrCreate(ResourceManager)).updateMetadata(updates)
    return resources
  }

  /** Opens the database of known mods. Simultaneous calls share one check for a newer file. After an error, the next tries again. */
  #open(): Promise<KnownModsDatabase> {
    this.#database ??= this.#update().catch((error) => {
      this.#database = undefined
      throw error
    })
    return this.#database
  }

  async #update(): Promise<KnownModsDatabase> {
    const path = this.getAppDataPath('db.sqlite')
    if (FILE_STORAGE) await this.#download(path)
    else if (!(await exists(path))) {
      throw new InternalError('ModDatabaseMissingError', `There is no database of known mods: no address offers one, and ${path} does not exist`)
    }
    const { createDatabase, createFileDialect } = await import('../database/createDatabase.ts')
    const db: KnownModsDatabase = createDatabase(await createFileDialect(path, undefined, true), this.logger)
    this.app.registryDisposer(() => db.destroy())
    return db
  }

  async #download(path: string) {
    const url = `${FILE_STORAGE}/releases/db.sqlite`
    const response = await this.app.fetch(`${url}.sha1`)
    const hash = response.ok ? (await response.text()).trim().toLowerCase() : ''
    if (!/^[0-9a-f]{40}$/.test(hash)) {
      throw new InternalError('ModDatabaseDigestError', `${url}.sha1 holds no digest (status ${response.status})`)
    }
    if ((await checksum(path, 'sha1')) === hash) return
    const validator = new ChecksumValidator({ algorithm: 'sha1', hash })
    await this.submit(new DownloadTask({ ...this.downloadOptions, url, destination: path, validator }))
  }
}
