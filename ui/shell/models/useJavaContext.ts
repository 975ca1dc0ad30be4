import { computed, type InjectionKey } from 'vue'
import type { JavaRecord } from '#shared/java/JavaRecord'
import { JavaServiceKey } from '#shared/services/keys'
import { JavaState } from '#shared/state/JavaState'
import { useRefreshable } from '../services/useRefreshable.ts'
import { useService } from '../services/useService.ts'
import { useSharedState } from '../services/useSharedState.ts'

export type JavaContext = ReturnType<typeof useJavaContext>
export const kJavaContext: InjectionKey<JavaContext> = Symbol('JavaContext')

export function useJavaContext() {
  const { getJavaState, refreshLocalJava, removeJava } = useService(JavaServiceKey)
  const { state, isValidating, error } = useSharedState(getJavaState, JavaState)
  /** Searches for installed Java runtimes, on the whole machine if `force` is set or no runtime is known. */
  const { refresh, refreshing } = useRefreshable((force?: boolean) => refreshLocalJava(force))
  return {
    all: computed(() => state.value?.all ?? []),
    /** Whether no Java has been found. False until the list of Java runtimes has been loaded. */
    missing: computed(() => state.value?.all.length === 0),
    isValidating,
    error,
    refresh,
    refreshing,
    remove: ({ path }: JavaRecord) => removeJava(path),
  }
}
