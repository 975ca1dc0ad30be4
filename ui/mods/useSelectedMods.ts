import { computed, provide, shallowRef, watch, type Ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { kSelections, type Selections } from '../content/frame/selections.ts'
import type { ProjectEntry } from '../content/ProjectEntry.ts'
import { kSearchModel } from '../content/useSearchModel.ts'
import type { ModFile } from '../instance/mods/ModFile.ts'
import { useConfirm } from '../shell/dialogs/useConfirm.ts'
import type { ContextMenuItem } from '../shell/menus/useContextMenu.ts'
import { injection } from '../shell/models/injection.ts'
import { kInstance } from '../shell/models/useInstance.ts'
import { useModActions } from './useModActions.ts'

/** The mods that the user has selected in the list, and the menu with actions for all of them. */
export function useSelectedMods(items: Ref<ProjectEntry<ModFile>[]>, group: (fileNames: string[]) => void, enable: (files: ModFile[]) => Promise<void>) {
  const { t } = useI18n()
  const { path } = injection(kInstance)
  const { currentView } = injection(kSearchModel)
  const { uninstall, disable } = useModActions()

  const selections = shallowRef<Selections>(new Map())
  provide(kSelections, selections)
  // Deselect all mods when another instance is selected, which may have mods with the same ids.
  watch(path, () => (selections.value = new Map()))
  /** Selected mods without duplicates: both markets may have a row for the same mod. */
  const selected = computed(() => {
    const picked = items.value.filter(({ id, installed }) => installed.length && selections.value.get(id))
    return [...new Map(picked.map((item) => [item.installed.map((file) => file.path).join(), item])).values()]
  })

  const deletion = useConfirm((files: ModFile[]) => {
    void uninstall(files)
    selections.value = new Map()
  })

  function getMenuItems(): ContextMenuItem[] {
    const files = selected.value.flatMap(({ installed }) => installed)
    const count = t('mod.mods', selected.value.length)
    return [
      { text: t('delete.name', { name: count }), icon: 'delete', color: 'error', onClick: () => deletion.show(files) },
      files.every(({ enabled }) => enabled)
        ? { text: t('mod.disableName', { name: count }), icon: 'flash_off', onClick: () => void disable(files) }
        : { text: t('mod.enableName', { name: count }), icon: 'flash_on', onClick: () => void enable(files.filter(({ enabled }) => !enabled)) },
      // The other views do not show groups, so the user would not see that the mods leave theirs.
      ...(currentView.value === 'local' ? [{ text: t('mod.group'), icon: 'label', onClick: () => group(files.map(({ fileName }) => fileName)) }] : []),
    ]
  }

  return { hasSeveral: computed(() => selected.value.length > 1), getMenuItems, deletion }
}
