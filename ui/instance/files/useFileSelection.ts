import { computed, shallowRef } from 'vue'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { useRefreshable } from '../../shell/services/useRefreshable.ts'

/**
 * Files of which the user chooses some. Only what they decide about a file is remembered, as others may still come.
 * @param isFit whether a file is chosen unless they decide about it
 * @param getOthers those that need not be loaded
 */
export function useFileSelection(isFit: (file: InstanceFile) => boolean, getOthers: () => InstanceFile[] = () => []) {
  const loaded = shallowRef<InstanceFile[]>([])
  const files = computed(() => [...loaded.value, ...getOthers()])
  /** Whether a file is chosen, by its path. */
  const decisions = shallowRef<ReadonlyMap<string, boolean>>(new Map())
  const selectedFiles = computed(() => files.value.filter((file) => decisions.value.get(file.path) ?? isFit(file)))
  /** The paths of the chosen files. */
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
    // The dialog may be about another instance by now.
    if (latest === listing) loaded.value = found
  })

  return { files, selected, selectedFiles, select, load, loading, error }
}
