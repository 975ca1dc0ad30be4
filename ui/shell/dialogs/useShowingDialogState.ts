import { useEventListener } from '@vueuse/core'
import { computed, onScopeDispose, shallowRef, type InjectionKey, type ShallowRef } from 'vue'
import type { DialogName } from './DialogParameters.ts'

interface ShownDialog {
  /** Name of the shown dialog. Empty if there is none. */
  dialog: DialogName | ''
  parameter?: unknown
}

interface Message extends ShownDialog, Choice {}

/** Time, in ms, and id of the window in which a dialog was last opened or closed. The latest choice applies to all windows. */
interface Choice {
  time: number
  window: number
}

/** Message of a new window that asks for the current dialog: the window may have been opened to show it. */
const QUESTION = 'which?'

export type ShowingDialogState = ReturnType<typeof useShowingDialogState>
export const kShowingDialog: InjectionKey<ShowingDialogState> = Symbol('ShowingDialog')

/**
 * The dialog that is shown, of which there is one at a time. Windows with the same `name` share this state, so that one window can
 * open a dialog in another.
 * @param name windows with dialogs of their own use another name
 */
export function useShowingDialogState(name = 'dialog') {
  const current = shallowRef<ShownDialog>({ dialog: '' })
  const channel = new BroadcastChannel(name)
  /** Key in the local storage. A window whose open dialog closes together with it writes a value there, to tell the other windows. */
  const ended = `ended-${name}`
  const window = Math.random()
  let latest: Choice = { time: 0, window }

  function change(shown: ShownDialog) {
    // The time has to be later than that of the last known choice, even within the same millisecond.
    latest = { time: Math.max(Date.now(), latest.time + 1), window }
    current.value = shown
    tell()
  }

  function tell() {
    const { dialog, parameter } = current.value
    channel.postMessage({ dialog, parameter: toPlain(parameter), ...latest } satisfies Message)
  }

  // A choice of another window is applied but not sent on. Otherwise windows could change each other endlessly.
  channel.onmessage = ({ data }: MessageEvent<Message | typeof QUESTION>) => {
    if (data === QUESTION) {
      if (current.value.dialog && latest.window === window) tell()
      return
    }
    const { dialog, parameter, ...choice } = data
    if (choice.time < latest.time || (choice.time === latest.time && choice.window < latest.window)) return
    latest = choice
    if (dialog !== current.value.dialog) current.value = { dialog, parameter }
  }
  channel.postMessage(QUESTION)
  onScopeDispose(() => channel.close(), true)

  // Tell the other windows by the local storage that the dialog has closed: messages that a closing page posts are lost.
  const endWithWindow = () => localStorage.setItem(ended, `${Date.now()}`)
  useEventListener('storage', ({ key }) => {
    if (key === ended) current.value = { dialog: '' }
  })

  /** Whether the user is working in a dialog that must not be replaced. The list of tasks does not count, as it only shows progress. */
  const isOccupied = computed(() => !['', 'task'].includes(current.value.dialog))

  return { endWithWindow, current: current as Readonly<ShallowRef<ShownDialog>>, isOccupied, change }
}

/** Removes Vue's proxies, which cannot be sent to other windows. */
function toPlain(parameter: unknown) {
  return parameter ? JSON.parse(JSON.stringify(parameter)) : parameter
}
