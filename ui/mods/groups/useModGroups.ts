/*
 * Gives the mod list reactive access to the groups of the instance at `path`, and the actions that
 * change them. The loaded state is the only source: the record, the map from files to groups and
 * the rows are all computed from it. An action builds a new record with the functions of
 * modGroups.ts and hands it to the service. Nothing here edits the state directly, so the view
 * changes only when the shared state does.
 */
import { computed, onMounted, shallowRef, type Ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { InstanceModsGroupServiceKey } from '#shared/services/keys'
import { InstanceModsGroupState } from '#shared/state/InstanceModsGroupState'
import type { ProjectEntry } from '../../content/ProjectEntry.ts'
import { useFailureNotice } from '../../content/useFailureNotice.ts'
import type { ModFile } from '../../instance/mods/ModFile.ts'
import type { ContextMenuItem } from '../../shell/menus/useContextMenu.ts'
import { useService } from '../../shell/services/useService.ts'
import { useSharedState } from '../../shell/services/useSharedState.ts'
import {
  addGroup,
  applyRules,
  collectRules,
  getGroupedName,
  getGroupOfFiles,
  listGroups,
  moveToGroup,
  removeGroup,
  renameGroup,
  type ModGroups,
} from './modGroups.ts'
import { moveOldGroups } from './moveOldGroups.ts'

/** The user's groups of mods in an instance, and the actions to change them. The list shows a change once it is saved. */
export function useModGroups(isLocalView: Ref<boolean>, path: Ref<string>, items: Ref<ProjectEntry<ModFile>[]>, sortBy: Ref<string>) {
  const { t } = useI18n()
  const { getGroupState, updateModsGroups, getSharedGroupRules, updateSharedGroupRules } = useService(InstanceModsGroupServiceKey)
  const watchAction = useFailureNotice()

  const { state } = useSharedState(async () => (path.value ? getGroupState(path.value) : undefined), InstanceModsGroupState)
  const record = computed<ModGroups>(() => state.value?.groups ?? {})
  // The keys are names of enabled files, so a file name has to pass through `getGroupedName`
  // before it is looked up here.
  const groupOfFiles = computed(() => getGroupOfFiles(record.value))

  // This covers every instance in the storage, not just the open one, so both callbacks work with
  // the path they are given instead of `path`.
  onMounted(() =>
    moveOldGroups(localStorage, async (instancePath) => (await getGroupState(instancePath)).groups, updateModsGroups).catch((error) =>
      console.error('Failed to hand over the mod groups of an earlier version.', error),
    ),
  )

  /** Saves changed groups. Does nothing until the old ones are loaded, as they would be lost. */
  const write = (groups: ModGroups) => (groups === record.value || !state.value ? undefined : watchAction(t('mod.group'), updateModsGroups(path.value, groups)))

  // `collectRules` starts from the saved rules and only adds ids. If a mod is saved in A and this
  // instance has it in B, it is then listed in both.
  const syncGroupRules = () =>
    watchAction(
      t('mod.syncGroupRules'),
      getSharedGroupRules().then((rules) => updateSharedGroupRules(collectRules(rules, groupOfFiles.value, items.value))),
    )
  // The record and the mods are read after the rules have arrived, so changes made during the
  // request are included.
  const applySharedGroupRules = () =>
    watchAction(
      t('mod.applyGroupRules'),
      getSharedGroupRules().then((rules) => updateModsGroups(path.value, applyRules(record.value, rules, items.value))),
    )

  // Grouping `a.jar` and `b.jar` creates the group `a.jar,b.jar`.
  const group = (fileNames: string[]) => write(addGroup(record.value, fileNames))
  const ungroup = (name: string) => write(removeGroup(record.value, name))

  function getContextMenuItemsForGroup({ installed: [file] }: ProjectEntry<ModFile>): ContextMenuItem[] {
    if (!file) return []
    const { fileName } = file
    // A group made from one mod bears the name of its file, so this name tells whether the menu
    // can offer to dissolve it. Larger or renamed groups do not match.
    const ownGroup = getGroupedName(fileName)
    const children = Object.keys(record.value).map((name) => ({
      text: name,
      // Unlike `group`, this takes the file out of its other groups first.
      onClick: () => void write(moveToGroup(record.value, fileName, name)),
    }))
    return [
      { text: t('mod.applyGroupRules'), icon: 'bookmarks', onClick: applySharedGroupRules },
      { text: t('mod.syncGroupRules'), icon: 'book', onClick: syncGroupRules },
      { text: t('mod.group'), icon: 'label', onClick: () => void group([fileName]), children: children.length ? children : undefined },
      ...(Object.hasOwn(record.value, ownGroup) ? [{ text: t('mod.ungroup'), icon: 'label_off', onClick: () => void ungroup(ownGroup) }] : []),
    ]
  }

  return {
    /** Groups and mods in the order of the list; empty unless installed mods are shown. */
    localGroupedItems: computed(() => (isLocalView.value ? listGroups(items.value, groupOfFiles.value, sortBy.value) : [])),
    /** Whether the mods of a group are hidden, by the group's name. */
    groupCollapsedState: shallowRef<Record<string, boolean>>({}),
    groups: computed(() => Object.keys(record.value)),
    isInGroup: (fileName: string) => groupOfFiles.value.has(getGroupedName(fileName)),
    getGroupColor: (fileName: string) => record.value[groupOfFiles.value.get(getGroupedName(fileName)) ?? '']?.color ?? '',
    group,
    ungroup,
    // An empty or unchanged name returns the same record, which `write` recognizes as nothing to
    // save.
    renameGroup: (name: string, newName: string) => write(renameGroup(record.value, name, newName)),
    syncGroupRules,
    applySharedGroupRules,
    getContextMenuItemsForGroup,
  }
}
