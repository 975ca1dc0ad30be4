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
    /** The instances, as `index.html` has asked for them. */
    firstInstances?: ReturnType<InstanceServiceMethods['getSharedInstancesState']>
  }
}

export type Instances = ReturnType<typeof useInstances>
export const kInstances: InjectionKey<Instances> = Symbol('Instances')

/** All instances, and which of them the window is about. There is always one: the last to go makes room for a new one. */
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

  /** Empty until there are instances to choose from. */
  const selectedInstance = ref('')
  /** For the next start. Another window has a selection of its own. */
  const lastSelected = useLocalStorage('selectedInstancePath', '', { listenToStorageChanges: false, writeDefaults: false })

  // A full disk can keep the first instance from being made. The state is then loaded again when the window gets the focus.
  watch(state, (state) => state && !selectedInstance.value && selectAtStart().catch((failure) => (error.value = failure)))
  async function selectAtStart() {
    const last = lastSelected.value
    const isThere = instances.value.some(({ path }) => path === last) || (last && !(await validateInstancePath(last)))
    const path = isThere ? last : (instances.value[0]?.path ?? (await createFirst()))
    // The user may have been faster.
    selectedInstance.value ||= path
  }
  const createFirst = async () => createInstance({ name: 'Minecraft', runtime: { minecraft: await findRelease() } })

  watch(selectedInstance, (path) => {
    lastSelected.value = path
    void editInstance({ instancePath: path, lastAccessDate: Date.now() })
  })

  // When the selected instance is deleted, here or in another window, the one before it takes its place.
  watch(instances, async (left, before) => {
    // While the list is loaded anew, it is empty.
    if (!ready.value) return
    for (const { path } of before) if (!left.some((instance) => instance.path === path)) forgetGame(path)
    const isSelected = ({ path }: Instance) => path === selectedInstance.value
    const position = before.findIndex(isSelected)
    if (position === -1 || left.some(isSelected)) return
    // The first one that is made anew may lie where the last one lay. Pages only notice if nothing is selected in between.
    selectedInstance.value = left[Math.max(position - 1, 0)]?.path ?? ''
    if (left.length > 0) return
    const first = await createFirst()
    selectedInstance.value ||= first
  })

  return { instances, selectedInstance, ready, isValidating, error, edit: editInstance, remove: deleteInstance }
}
