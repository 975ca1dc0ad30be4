import { computed, shallowRef } from 'vue'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { useRefreshable } from '../../shell/services/useRefreshable.ts'

/**
 * Selects the files of an instance that an export or a server gets. Stores only the user's own decisions, as more files may be added later.
 * @param isFit whether a file is selected by default
 * @param getOthers returns files to list in addition to the loaded ones
 */
export function useFileSelection(isFit: (file: InstanceFile) => boolean, getOthers: () => InstanceFile[] = () => []) {
  const loaded = shallowRef<InstanceFile[]>([])
  const files = computed(() => [...loaded.value, ...getOthers()])
  /** The user's decisions whether a file is selected, by its path. */
  const decisions = shallowRef<ReadonlyMap<string, boolean>>(new Map())
  const selectedFiles = computed(() => files.value.filter((file) => decisions.value.get(file.path) ?? isFit(file)))
  const selected = computed({
    get: () => selectedFiles.value.map(({ path }) => path),
    set(paths) {
      const [before, now] = [new Set(selected.value), new Set(paths)]
      const changed = files.value.filter(({ path }) => before.has(path) !== now.has(path))
      decisions.value = new Map([...decisions.value, ...changed.map(({ path }) => [path, now.has(path)] as const)])
    },
  })

  function select(choice: 'all' | 'fit' | 'none') {
    decisions.value = new Map(choice === 'fit' ? [] : files.value.map(({ path }) => [path, choice === 'all']))
  }

  let latest: Promise<InstanceFile[]> | undefined
  const {
    refresh: load,
    refreshing: loading,
    error,
  } = useRefreshable(async (listing: Promise<InstanceFile[]>) => {
    loaded.value = []
    select('fit')
    latest = listing
    const found = await listing
    // Ignore the list if another one has been requested meanwhile: the dialog may show another instance by now.
    if (latest === listing) loaded.value = found
  })

  return { files, selected, selectedFiles, select, load, loading, error }
}
