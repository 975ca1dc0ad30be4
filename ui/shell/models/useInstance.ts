import { computed, type InjectionKey, type Ref } from 'vue'
import { createTemplate, type Instance } from '#shared/instances/Instance'

type SelectedInstance = ReturnType<typeof useInstance>
export const kInstance: InjectionKey<SelectedInstance> = Symbol('Instance')

/** Empty instance for pages that lack one, such as while none is selected. */
export const EMPTY_INSTANCE: Readonly<Instance> = Object.freeze({ ...createTemplate(), creationDate: 0, lastAccessDate: 0 })

/** The selected instance. Every change replaces its record, so watching `instance` is enough. */
export function useInstance(selectedInstance: Ref<string>, instances: Ref<Instance[]>) {
  const instance = computed(() => instances.value.find(({ path }) => path === selectedInstance.value) ?? EMPTY_INSTANCE)
  return {
    instances,
    path: selectedInstance as Readonly<Ref<string>>,
    instance,
    runtime: computed(() => instance.value.runtime),
    name: computed(() => instance.value.name),
    isServer: computed(() => !!instance.value.server),
    select: (path: string) => void (selectedInstance.value = path),
  }
}
