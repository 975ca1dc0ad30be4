import { useLocalStorage } from '@vueuse/core'
import { computed, ref, watch, type InjectionKey } from 'vue'
import type { Instance } from '#shared/instances/Instance'
import type { InstanceServiceMethods } from '#shared/services/InstanceService'
import { InstanceServiceKey } from '#shared/services/keys'
import { forgetGame } from '../page/useKept.ts'
import { useService } from '../services/useService.ts'
import { useSharedState } from '../services/useSharedState.ts'
import { InstancesPageState } from './InstancesPageState.ts'

declare global {
  interface Window {
    /** Request for the list of instances. `index.html` sends it before the code of the page is loaded, so that the page appears sooner. */
    firstInstances?: ReturnType<InstanceServiceMethods['getSharedInstancesState']>
  }
}

export type Instances = ReturnType<typeof useInstances>
export const kInstances: InjectionKey<Instances> = Symbol('Instances')

/** The instances, and the one that is selected. There is always at least one: after the last one has been deleted, a new one is created. */
export function useInstances({ findRelease }: { findRelease: () => Promise<string> }) {
  const { getSharedInstancesState, createInstance, editInstance, deleteInstance, validateInstancePath } = useService(InstanceServiceKey)
  const { state, isValidating, error } = useSharedState(fetchInstances, InstancesPageState, { shallow: true })
  function fetchInstances() {
    const first = window.firstInstances
    window.firstInstances = undefined
    return first ?? getSharedInstancesState()
  }
  const instances = computed(() => state.value?.instances ?? [])
  const ready = computed(() => !!state.value)

  /** Path of the selected instance. Empty until the instances have been loaded. */
  const selectedInstance = ref('')
  /** Path of the instance that is selected at the next start. Not synchronised, as each window has its own selection. */
  const lastSelected = useLocalStorage('selectedInstancePath', '', { listenToStorageChanges: false, writeDefaults: false })

  // On a full disk, no first instance can be created. With `error` set, the state is loaded again when the window gets the focus.
  watch(state, (state) => state && !selectedInstance.value && selectAtStart().catch((failure) => (error.value = failure)))
  async function selectAtStart() {
    const last = lastSelected.value
    const isThere = instances.value.some(({ path }) => path === last) || (last && !(await validateInstancePath(last)))
    const path = isThere ? last : (instances.value[0]?.path ?? (await createFirst()))
    // Keep an instance that the user has selected meanwhile.
    selectedInstance.value ||= path
  }
  const createFirst = async () => createInstance({ name: 'Minecraft', runtime: { minecraft: await findRelease() } })

  watch(selectedInstance, (path) => {
    lastSelected.value = path
    void editInstance({ instancePath: path, lastAccessDate: Date.now() })
  })

  // If the selected instance is deleted, here or in another window, select the one before it in the list of instances.
  watch(instances, async (left, before) => {
    // Ignore the empty list while the instances are being loaded again: none was deleted.
    if (!ready.value) return
    for (const { path } of before) if (!left.some((instance) => instance.path === path)) forgetGame(path)
    const isSelected = ({ path }: Instance) => path === selectedInstance.value
    const position = before.findIndex(isSelected)
    if (position === -1 || left.some(isSelected)) return
    // A new first instance may get the path of the deleted one. Pages only notice the change if the selection is empty in between.
    selectedInstance.value = left[Math.max(position - 1, 0)]?.path ?? ''
    if (left.length > 0) return
    const first = await createFirst()
    selectedInstance.value ||= first
  })

  return { instances, selectedInstance, ready, isValidating, error, edit: editInstance, remove: deleteInstance }
}
