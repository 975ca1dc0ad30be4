/*
 * Builds the context menu for a row of the mod list. The composable collects its services once
 * during setup and returns a function that makes the items for a given entry from its installed
 * files. An entry without installed files gets an empty menu.
 */
import { useI18n } from 'vue-i18n'
import { MOD_ENCYCLOPEDIA } from '#shared/network/services'
import type { ProjectEntry } from '../../content/ProjectEntry.ts'
import type { ModFile } from '../../instance/mods/ModFile.ts'
import { kInstanceMods } from '../../instance/mods/useInstanceMods.ts'
import { useDialog } from '../../shell/dialogs/useDialog.ts'
import type { ContextMenuItem } from '../../shell/menus/useContextMenu.ts'
import { injection } from '../../shell/models/injection.ts'
import { useModActions } from '../useModActions.ts'

/**
 * Enabling is left to the caller, while showing, deleting and disabling come from useModActions.
 */
export function useModContextMenuItems(enable: (files: ModFile[]) => Promise<void>) {
  const { t, te, locale } = useI18n()
  const { compatibility } = injection(kInstanceMods)
  const { show: showReport } = useDialog('mod-incompatible')
  const { show, uninstall, disable } = useModActions()

  const getFileItems = (file: ModFile): ContextMenuItem[] => [
    { text: t('mod.showFile', { file: file.path }), icon: 'folder', onClick: () => void show(file) },
    { text: t('delete.name', { name: file.fileName }), icon: 'delete', color: 'error', onClick: () => void uninstall([file]) },
    // OptiFine is part of the instance's version, and cannot be disabled.
    ...(file.modId.toLowerCase() === 'optifine'
      ? []
      : file.enabled
        ? [{ text: t('mod.disableName', { name: file.fileName }), icon: 'flash_off', onClick: () => void disable([file]) }]
        : [{ text: t('mod.enableName', { name: file.fileName }), icon: 'flash_on', onClick: () => void enable([file]) }]),
  ]

  // Only a definite false counts: "maybe" does not, nor does a disabled mod or one without any
  // checks.
  const hasFailed = ({ enabled, modId }: ModFile) => enabled && compatibility.value[modId]?.some(({ compatible }) => compatible === false)

  /** Menu item that looks the mod up in a Chinese wiki. Only shown in languages that have a text for it. */
  function getArticleItems(name: string): ContextMenuItem[] {
    // URLSearchParams escapes the name, so "Just Enough Items" becomes key=Just+Enough+Items and a
    // "&" cannot split the query.
    const address = `${MOD_ENCYCLOPEDIA}?${new URLSearchParams({ key: name })}`
    return te('mod.searchOnMcWiki', locale.value)
      ? [{ text: t('mod.searchOnMcWiki', { name }), icon: 'search', onClick: () => void window.open(address, 'browser') }]
      : []
  }

  // File items repeat for each installed file, so two ordinary mod files give six. The search and
  // the report appear at most once per entry.
  return ({ title, installed }: ProjectEntry<ModFile>): ContextMenuItem[] => [
    ...installed.flatMap(getFileItems),
    ...(installed.length ? getArticleItems(title) : []),
    ...(installed.some(hasFailed) ? [{ text: t('mod.incompatibleHint'), icon: 'rule', onClick: () => showReport() }] : []),
  ]
}
