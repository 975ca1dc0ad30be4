/*
 * Keeps the arrangement of the side bar in the local storage and derives from it the entries to
 * show. The watcher adapts the stored places when the list of instances changes, while `entries`
 * leaves out what is missing at the moment. The returned functions pass the stored array through
 * the arrangement's functions and assign the result to `places`.
 */
import { useLocalStorage } from '@vueuse/core'
import { computed, watch, type InjectionKey } from 'vue'
import type { SideBarGroup } from '../../shell/instances/SideBarGroup.ts'
import type { Instances } from '../../shell/models/useInstances.ts'
import { group, keepPlaces, move, synchronise, type SideBarEntry } from './arrangement.ts'

type InstanceGroups = ReturnType<typeof useInstanceGroups>
export const kInstanceGroups: InjectionKey<InstanceGroups> = Symbol('InstanceGroups')

export function useInstanceGroups({ instances, ready }: Instances) {
  // Shallow, so a change inside the array goes unnoticed. Assign a new array instead.
  const places = useLocalStorage<SideBarEntry[]>('instanceGroup', [], { shallow: true, writeDefaults: false })
  const paths = computed(() => instances.value.map(({ path }) => path))

  watch(
    paths,
    (paths, before = []) => {
      if (!ready.value) return
      // Only a path that vanishes between two lists loses its place. On the first run `before` is
      // empty, so a stored path that is missing then keeps its place.
      const removed = before.filter((path) => !paths.includes(path))
      places.value = unlessEqual(places.value, keepPlaces(places.value, paths, removed))
    },
    { immediate: true },
  )

  /** The entries that the side bar shows. `places` also contains instances whose disk is disconnected. */
  const entries = computed<SideBarEntry[]>((before = []) => unlessEqual(before, ready.value ? synchronise(places.value, paths.value) : places.value))

  return {
    entries,
    move: (dragged: string, target: string, before: boolean) => void (places.value = move(places.value, dragged, target, before)),
    edit: (id: string, change: Partial<SideBarGroup>) =>
      void (places.value = places.value.map((entry) => (typeof entry !== 'string' && entry.id === id ? { ...entry, ...change } : entry))),
    group: (dragged: string, target: string) => void (places.value = group(places.value, dragged, target)),
  }
}

/** Keeps the old array if nothing has changed. For every new array, the side bar measures all entries. */
const unlessEqual = (before: SideBarEntry[], next: SideBarEntry[]) => (JSON.stringify(next) === JSON.stringify(before) ? before : next)
