import { computed, type Ref } from 'vue'
import { useKept } from '../../shell/page/useKept.ts'

const FIRST = 'description'

/**
 * The open tab of a project, as the player left it. That one may have nothing now, such as without a network, or in a game that no
 * version fits: then it is the first.
 */
export function useProjectTab(getId: () => string, tabs: Readonly<Ref<{ value: string; disabled?: boolean }[]>>) {
  const chosen = useKept(() => ['projectTab', getId()], FIRST)
  return computed({
    get: () => (tabs.value.some(({ value, disabled }) => value === chosen.value && !disabled) ? chosen.value : FIRST),
    set: (tab) => (chosen.value = tab),
  })
}
