import { watch } from 'vue'
import { injection } from '../models/injection.ts'
import { kInstance } from '../models/useInstance.ts'
import { useDialog } from './useDialog.ts'

/**
 * For a dialog that is about one game, whose path it is shown with. What it knows of the game is that of the selected one: so
 * it selects its game, and goes when another one is selected.
 * @param onShow finds the game selected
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
