import { watch } from 'vue'
import { injection } from '../models/injection.ts'
import { kInstance } from '../models/useInstance.ts'
import { useDialog } from './useDialog.ts'

/**
 * For a dialog about one instance, whose path is its parameter. The models of a page only know the selected instance, so the dialog selects
 * its instance, and closes when another one is selected.
 * @param onShow called after the instance has been selected
 */
export function useGameDialog(name: 'export' | 'export-server' | 'launch-server' | 'choose-version', onShow?: () => void, onHide?: () => void) {
  const { path: selected, name: gameName, select } = injection(kInstance)
  const { isShown, parameter, hide } = useDialog(
    name,
    (path) => {
      select(path)
      onShow?.()
    },
    onHide,
  )
  watch(selected, (path) => parameter.value !== path && hide())
  return { isShown, hide, gameName }
}
