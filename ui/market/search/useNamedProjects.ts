/*
 * Uses the project mapping service in both directions, from a translated name to projects and from
 * projects to their translated texts. For a search, the rows found for the keyword give the ids,
 * both markets are asked for these, and the joined answer becomes entries. Category, loader and
 * version are applied to the answer afterwards, so a change of these filters needs no new lookup.
 * For existing entries, rows are looked up by id, and their texts and missing ids are merged into
 * copies.
 */
import { computed, onScopeDispose, ref, type Ref } from 'vue'
import type { CurseforgeMod } from '#shared/market/curseforge'
import type { ModrinthProject } from '#shared/market/modrinth'
import { ProjectMappingServiceKey } from '#shared/services/keys'
import type { ProjectEntry } from '../../content/ProjectEntry.ts'
import type { SearchModel } from '../../content/useSearchModel.ts'
import type { ProjectFile } from '../../instance/content/ProjectFile.ts'
import { useService } from '../../shell/services/useService.ts'
import { useAnswer } from '../../shell/util/useAnswer.ts'
import { curseforgeClient, modrinthClient } from '../clients.ts'
import { getLoaderTypes } from '../loaders.ts'
import { getSearchedLoaders } from './getSearchedLoaders.ts'
import { createNamedEntry } from './marketEntries.ts'

/** Finds projects by their translated names, which the markets do not know. */
export function useNamedProjects(model: SearchModel, hasCurseforge: Ref<boolean>) {
  const { keyword, modLoader, gameVersion, modrinthCategories, curseforgeCategory, currentView } = model
  const { lookupByKeyword } = useService(ProjectMappingServiceKey)
  // Stays false until the page calls `effect`, so creating this composable alone looks nothing up.
  const isOpen = ref(false)

  const { answer } = useAnswer(
    () => (isOpen.value && currentView.value === 'remote' ? keyword.value : ''),
    async () => {
      if (!isOpen.value || currentView.value !== 'remote' || !keyword.value) return []
      const rows = await lookupByKeyword(keyword.value)
      const modrinthIds = rows.map(({ modrinthId }) => modrinthId).filter(Boolean)
      // A missing id becomes NaN or 0 as a number, and the filter drops both.
      const curseforgeIds = hasCurseforge.value ? rows.map(({ curseforgeId }) => Number(curseforgeId)).filter(Boolean) : []
      // Each market fails on its own: a failed request counts as an empty list, so the other
      // market's projects still appear. Without ids, no request is sent.
      const [projects, mods] = await Promise.all([
        modrinthIds.length ? modrinthClient.getProjects(modrinthIds).catch(() => []) : [],
        curseforgeIds.length ? curseforgeClient.getMods(curseforgeIds).catch(() => []) : [],
      ])
      return rows.map((row) => ({
        row,
        project: projects.find(({ id }) => id === row.modrinthId),
        mod: mods.find(({ id }) => id === Number(row.curseforgeId)),
      }))
    },
    { delay: 500 },
  )

  const isInCategory = ({ project, mod }: { project?: ModrinthProject; mod?: CurseforgeMod }) => {
    // Without a chosen category, all rows pass, even those that neither market returned. Otherwise
    // a match at one market is enough.
    if (!modrinthCategories.value.length && !curseforgeCategory.value) return true
    return !!project?.categories.some((name) => modrinthCategories.value.includes(name)) || !!mod?.categories.some(({ id }) => id === curseforgeCategory.value)
  }
  const entries = computed(() =>
    (answer.value ?? []).filter(isInCategory).map(({ row, project, mod }) => {
      const loaders = getSearchedLoaders(model)
      const types = getLoaderTypes(loaders)
      const files = mod?.latestFilesIndexes.filter((file) => !gameVersion.value || file.gameVersion === gameVersion.value)
      // One failed check marks the entry, which stays in the list. With game version 1.20.1 and a
      // mod whose files are all for 1.19.2, `files` is empty, so the mod is unsupported whatever
      // its loader. A row without a project and a mod is never marked.
      const isUnsupported =
        (project && modLoader.value && !project.loaders.some((name) => loaders.includes(name))) ||
        (project && gameVersion.value && !project.game_versions.includes(gameVersion.value)) ||
        (files && !files.some((file) => !modLoader.value || types.includes(file.modLoader!)))
      return { ...createNamedEntry(row, project, mod), unsupported: !!isUnsupported }
    }),
  )

  // Must be called within an active effect scope, such as a component's setup, as closing depends
  // on its disposal.
  function effect() {
    isOpen.value = true
    onScopeDispose(() => (isOpen.value = false))
  }
  return { entries, effect }
}

export function useLocalizedEntries<File extends ProjectFile>(entries: Ref<ProjectEntry<File>[]>, locale: () => string | undefined) {
  const { lookupBatch } = useService(ProjectMappingServiceKey)
  const ids = computed(() => ({
    modrinth: entries.value.flatMap(({ modrinthProjectId }) => modrinthProjectId ?? []),
    curseforge: entries.value.flatMap(({ curseforgeProjectId }) => curseforgeProjectId ?? []),
  }))
  // `lookupBatch` does not receive the locale. It is part of the question so that a change of
  // language asks again.
  const { answer } = useAnswer(
    () => JSON.stringify([ids.value, locale()]),
    async () => (ids.value.modrinth.length || ids.value.curseforge.length ? lookupBatch(ids.value.modrinth, ids.value.curseforge) : []),
    { delay: 200 },
  )
  // Each row is stored under both of its ids, so either one finds it. Keys are strings, as
  // CurseForge's ids are numbers in the entries.
  const names = computed(() => new Map(answer.value?.flatMap((row) => [row.modrinthId, String(row.curseforgeId)].map((id) => [id, row]))))

  return computed(() => {
    if (!names.value.size) return entries.value
    return entries.value.map((entry) => {
      // The Modrinth id takes precedence: if it has no row, the CurseForge id is not tried. An
      // entry with only the CurseForge id 12 is looked up as "12".
      const row = names.value.get(entry.modrinthProjectId || String(entry.curseforgeProjectId ?? '-'))
      if (!row) return entry
      return {
        ...entry,
        localizedTitle: row.name,
        localizedDescription: row.description,
        modrinthProjectId: entry.modrinthProjectId ?? (row.modrinthId || undefined),
        curseforgeProjectId: entry.curseforgeProjectId ?? (Number(row.curseforgeId) || undefined),
      }
    })
  })
}
