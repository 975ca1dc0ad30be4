import { stat } from 'node:fs/promises'
import type { Kysely } from 'kysely'
import type { ProjectMapping, ProjectMappingServiceMethods } from '#shared/services/ProjectMappingService'
import { ProjectMappingServiceKey } from '#shared/services/keys'
import type { SharedState } from '#shared/state/StateClass'
import type { Settings } from '#shared/state/Settings'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { Inject } from '../../core/registry/Inject.ts'
import { kSettings, LauncherAppKey } from '../../core/registry/keys.ts'
import { AbstractService } from '../../core/services/AbstractService.ts'
import { ExposeServiceKey } from '../../core/services/ExposeServiceKey.ts'
import { exists, handleOnlyNotFound } from '../../files/presence.ts'
import { kGFW } from '../../network/GFW.ts'
import { FILE_STORAGE } from '../../network/services.ts'
import { updateNameDatabase } from './updateNameDatabase.ts'

type NameDatabase = Kysely<{ project: ProjectMapping }>

/** Delay before a failed update of the project names is tried again, in ms. */
const RETRY_DELAY = 5 * 60_000

@ExposeServiceKey(ProjectMappingServiceKey)
export class ProjectMappingService extends AbstractService implements ProjectMappingServiceMethods {
  /** Database with project names in the latest requested language. Those of other languages stay open, as they may still be in use. */
  #current?: { locale: string; database: NameDatabase; inode: number; checkAgainAt: number }

  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(kSettings) private readonly settings: SharedState<Settings>,
  ) {
    super(app)
  }

  async lookupByKeyword(keyword: string) {
    const pattern = `%${keyword}%`
    return this.#find((query) => query.where(({ eb, or }) => or([eb('name', 'like', pattern), eb('description', 'like', pattern)])))
  }

  async lookupByModrinth(modrinthId: string) {
    return (await this.#find((query) => query.where('modrinthId', '=', modrinthId).limit(1)))[0]
  }

  async lookupByCurseforge(curseforgeId: number) {
    return (await this.#find((query) => query.where('curseforgeId', '=', curseforgeId).limit(1)))[0]
  }

  async lookupBatch(modrinthIds: string[], curseforgeIds: number[]) {
    const { sql } = await import('kysely')
    // Each list is one parameter, as SQLite limits their number. The column may contain the ids as numbers or as text.
    const isIn = (column: string, ids: (string | number)[]) =>
      sql<boolean>`${sql.ref(column)} in (select value from json_each(${JSON.stringify([...ids, ...ids.map(String)])}))`
    return this.#find((query) => query.where(({ or }) => or([isIn('modrinthId', modrinthIds), isIn('curseforgeId', curseforgeIds)])))
  }

  /** Opens the database with project names in the user's language, or else in English; undefined if there is neither. */
  async ensureDatabase(): Promise<NameDatabase | undefined> {
    const locale = this.settings.locale.toLowerCase() || 'en'
    return this.mutex.of('project-mapping').runExclusive(async () => {
      const current = this.#current
      if (current?.locale === locale && Date.now() < current.checkAgainAt) return current.database
      const { served, isChecked } = await this.#update(locale)
      const path = this.#getPath(served)
      const file = await stat(path).catch(handleOnlyNotFound)
      if (!file) return undefined
      const checkAgainAt = isChecked ? Infinity : Date.now() + RETRY_DELAY
      if (current?.inode === file.ino) {
        this.#current = { ...current, locale, checkAgainAt }
        return current.database
      }
      const { createDatabase, createFileDialect } = await import('../../resources/database/createDatabase.ts')
      const database = createDatabase<{ project: ProjectMapping }>(
        await createFileDialect(path, (error) => Object.assign(error, { source: 'ProjectMappingDatabase' }), true),
        this.logger,
      )
      this.app.registryDisposer(() => database.destroy())
      this.#current = { locale, database, inode: file.ino, checkAgainAt }
      return database
    })
  }

  /** Updates the database with project names. If that fails, or this build has no update server, the local file is used. */
  async #update(locale: string): Promise<{ served: string; isChecked: boolean }> {
    const local = (await exists(this.#getPath(locale))) ? locale : 'en'
    if (!FILE_STORAGE) return { served: local, isChecked: true }
    try {
      const { inside } = await this.app.registry.get(kGFW)
      return { served: await updateNameDatabase(this.app.fetch, locale, inside, this.#getPath), isChecked: true }
    } catch (error) {
      this.warn(error as Error)
      return { served: local, isChecked: false }
    }
  }

  readonly #getPath = (locale: string) => this.getAppDataPath(`project-mapping-${locale}.sqlite`)

  async #find(narrow: (query: ReturnType<typeof selectAll>) => ReturnType<typeof selectAll>): Promise<ProjectMapping[]> {
    const database = await this.ensureDatabase()
    return database ? narrow(selectAll(database)).execute() : []
  }
}

const selectAll = (database: NameDatabase) => database.selectFrom('project').selectAll()
