import { computed, type Ref } from 'vue'
import { useKept } from '../../shell/page/useKept.ts'

const FIRST = 'description'

/**
 * The open tab in the panel of a project, which is remembered. If the tab has no content now, for example without a network, the
 * first one is shown.
 */
export function useProjectTab(getId: () => string, tabs: Readonly<Ref<{ value: string; disabled?: boolean }[]>>) {
  const chosen = useKept(() => ['projectTab', getId()], FIRST)
  return computed({
    get: () => (tabs.value.some(({ value, disabled }) => value === chosen.value && !disabled) ? chosen.value : FIRST),
    set: (tab) => (chosen.value = tab),
  })
}
