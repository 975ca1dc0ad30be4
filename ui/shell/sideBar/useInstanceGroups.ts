import { useLocalStorage } from '@vueuse/core'
import { watch, type InjectionKey } from 'vue'
import type { Instances } from '../models/useInstances.ts'
import { group, move, synchronise, type SideBarEntry, type SideBarGroup } from './arrangement.ts'

export type InstanceGroups = ReturnType<typeof useInstanceGroups>
export const kInstanceGroups: InjectionKey<InstanceGroups> = Symbol('InstanceGroups')

/** The order in which the side bar shows the instances, and what the user put together. */
export function useInstanceGroups({ instances, ready }: Instances) {
  const entries = useLocalStorage<SideBarEntry[]>('instanceGroup', [], { shallow: true, writeDefaults: false })

  watch(
    instances,
    (instances) => {
      if (!ready.value) return
      const inStep = synchronise(entries.value, instances.map(({ path }) => path))
      // The side bar measures every entry when the arrangement is replaced, if only by its equal.
      if (JSON.stringify(inStep) !== JSON.stringify(entries.value)) entries.value = inStep
    },
    { immediate: true },
  )

  return {
    entries,
    move: (dragged: string, target: string, before: boolean) => void (entries.value = move(entries.value, dragged, target, before)),
    edit: (id: string, change: Partial<SideBarGroup>) =>
      void (entries.value = entries.value.map((entry) => (typeof entry !== 'string' && entry.id === id ? { ...entry, ...change } : entry))),
    group: (dragged: string, target: string) => void (entries.value = group(entries.value, dragged, target)),
  }
}
