import { computed, ref, shallowRef } from 'vue'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { useRefreshable } from '../../shell/services/useRefreshable.ts'

/**
 * Files of which the user chooses some.
 * @param isFit whether a file is chosen at first
 */
export function useFileSelection(isFit: (file: InstanceFile) => boolean) {
  const files = shallowRef<InstanceFile[]>([])
  /** The paths of the chosen files. */
  const selected = ref<string[]>([])
  const selectedFiles = computed(() => {
    const paths = new Set(selected.value)
    return files.value.filter((file) => paths.has(file.path))
  })
  const select = (isWanted = isFit) => (selected.value = files.value.filter(isWanted).map(({ path }) => path))

  let latest: Promise<InstanceFile[]> | undefined
  const { refresh: load, refreshing: loading, error } = useRefreshable(async (listing: Promise<InstanceFile[]>) => {
    files.value = []
    selected.value = []
    latest = listing
    const found = await listing
    // The dialog may be about another instance by now.
    if (latest !== listing) return
    files.value = found
    select()
  })

  return { files, selected, selectedFiles, select, load, loading, error }
}
