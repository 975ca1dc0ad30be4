import { join } from 'node:path'
import { InternalError } from '#shared/exceptions/AnyError'
import type { ModGroup } from '#shared/instances/ModGroup'
import { GroupRuleSchema, ModGroupSchema } from '#shared/schemas/instance'
import type { Schema } from '#shared/schemas/parts'
import type { InstanceModsGroupServiceMethods } from '#shared/services/InstanceModsGroupService'
import { InstanceModsGroupServiceKey } from '#shared/services/keys'
import { InstanceGroupStateKey } from '#shared/services/stateKeys'
import { InstanceModsGroupState } from '#shared/state/InstanceModsGroupState'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { Inject } from '../../core/registry/Inject.ts'
import { LauncherAppKey } from '../../core/registry/keys.ts'
import { AbstractService } from '../../core/services/AbstractService.ts'
import { ExposeServiceKey } from '../../core/services/ExposeServiceKey.ts'
import { Lock } from '../../core/services/Lock.ts'
import { requireObject, requireString } from '../../core/services/requireArgument.ts'
import { ServiceStateManager } from '../../core/state/ServiceStateManager.ts'
import { applySchema } from '../../files/applySchema.ts'
import { requireFolder } from '../../files/makeFolder.ts'
import { readSmallText } from '../../files/readSmallText.ts'
import { replaceFile } from '../../files/replaceFile.ts'
import { setAside } from '../../files/setAside.ts'
import { watchFiles } from '../watchFiles.ts'
import { mergeGroupRules, type GroupRules } from './mergeGroupRules.ts'

export const GROUPS = 'mod-groups.json'

@ExposeServiceKey(InstanceModsGroupServiceKey)
export class InstanceModsGroupService extends AbstractService implements InstanceModsGroupServiceMethods {
  readonly #rulesPath = this.getAppDataPath('shared-mod-group-rules.json')
  /** Groups of mods that are being written, by the path of their instance. */
  readonly #unsaved = new Map<string, Record<string, ModGroup>>()

  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(ServiceStateManager) private readonly states: ServiceStateManager,
  ) {
    super(app)
  }

  async getGroupState(instancePath: string) {
    if (!instancePath) throw new InternalError('GetGroupStateError', 'Cannot get group state on empty path')
    requireString(instancePath)
    return this.states.registerOrGet<InstanceModsGroupState>(InstanceGroupStateKey(instancePath), async () => {
      const state = new InstanceModsGroupState()
      const read = async () => {
        const groups = await readRecord(join(instancePath, GROUPS), ModGroupSchema).catch(() => undefined)
        // While groups are being written, the state is newer than the file.
        if (groups && !this.#unsaved.has(instancePath)) state.groupsSet(groups)
      }
      await read()
      const watcher = watchFiles(instancePath, [GROUPS], read, this.error)
      return [state, () => watcher.close()]
    })
  }

  async updateModsGroups(instancePath: string, groups: Record<string, ModGroup>) {
    requireString(instancePath)
    requireObject(groups)
    const path = join(instancePath, GROUPS)
    this.states.get<InstanceModsGroupState>(InstanceGroupStateKey(instancePath))?.groupsSet(groups)
    this.#unsaved.set(instancePath, groups)
    try {
      await requireFolder(instancePath)
      await this.#keepDamaged(path)
      await replaceFile(path, JSON.stringify(groups, undefined, 2))
    } catch (cause) {
      throw new InternalError('UpdateModsGroupsError', `Failed to save mod groups to ${path}`, { cause })
    } finally {
      if (this.#unsaved.get(instancePath) === groups) this.#unsaved.delete(instancePath)
    }
    this.log(`Updated mod groups for instance ${instancePath} with ${Object.keys(groups).length} groups`)
  }

  /** Keeps a copy of a damaged file of mod groups. Pages show no groups for it, so the next change would delete all groups. */
  async #keepDamaged(path: string) {
    const isDamaged = await readRecord(path, ModGroupSchema).then(
      () => false,
      () => true,
    )
    if (isDamaged) this.error(await setAside(path))
  }

  async getSharedGroupRules(): Promise<GroupRules> {
    return readRecord(this.#rulesPath, GroupRuleSchema).catch((error) => {
      this.warn(`Failed to load shared group rules from ${this.#rulesPath}`, error)
      return {}
    })
  }

  @Lock('shared-mod-group-rules')
  async updateSharedGroupRules(rules: GroupRules) {
    requireObject(rules)
    try {
      const merged = mergeGroupRules(rules, await readRecord(this.#rulesPath, GroupRuleSchema))
      await replaceFile(this.#rulesPath, JSON.stringify(merged, undefined, 2))
      this.log(`Updated shared group rules with ${Object.keys(merged).length} new or changed mod ID mappings`)
    } catch (cause) {
      this.warn(`Failed to save shared group rules to ${this.#rulesPath}`, cause)
      const { message } = cause as Error
      throw new InternalError('UpdateSharedGroupRulesError', `Failed to save shared group rules: ${message}`, { cause })
    }
  }
}

/**
 * Reads a JSON object, without values of the wrong type. A missing file counts as an empty object. Rejects if the file is
 * unreadable, so that it is not replaced.
 */
async function readRecord<Value>(path: string, kind: Schema<Value>): Promise<Record<string, Value>> {
  const text = await readSmallText(path)
  const value = text === undefined ? {} : JSON.parse(text)
  if (typeof value !== 'object' || !value || Array.isArray(value)) throw new TypeError(`${path} holds no object`)
  return Object.fromEntries(Object.entries<Value>(value).filter(([, each]) => applySchema(kind, each).length === 0))
}
