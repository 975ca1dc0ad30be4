import { useEventListener } from '@vueuse/core'
import { computed, onScopeDispose, shallowRef, type InjectionKey, type ShallowRef } from 'vue'
import type { DialogName } from './DialogParameters.ts'

interface ShownDialog {
  /** Empty while none is shown. */
  dialog: DialogName | ''
  parameter?: unknown
}

/** A choice of dialog, as the other windows hear of it. */
interface Message extends ShownDialog, Choice {}

/** When and where a dialog was chosen. The latest choice holds in all windows. */
interface Choice {
  time: number
  window: number
}

/** The first word of a new window, which may have been opened for a dialog. */
const QUESTION = 'which?'

export type ShowingDialogState = ReturnType<typeof useShowingDialogState>
export const kShowingDialog: InjectionKey<ShowingDialogState> = Symbol('ShowingDialog')

/**
 * Which dialog a window shows: one at a time. Other windows know of it under the same name, so that their pages can open a
 * dialog there.
 * @param name tells the dialogs of this window from those that other windows have for themselves
 */
export function useShowingDialogState(name = 'dialog') {
  const current = shallowRef<ShownDialog>({ dialog: '' })
  const channel = new BroadcastChannel(name)
  /** Where a window writes that its dialog goes with it. */
  const ended = `ended-${name}`
  const window = Math.random()
  let latest: Choice = { time: 0, window }

  function change(shown: ShownDialog) {
    // Always later than what this window has seen, even within the same millisecond.
    latest = { time: Math.max(Date.now(), latest.time + 1), window }
    current.value = shown
    tell()
  }

  function tell() {
    const { dialog, parameter } = current.value
    channel.postMessage({ dialog, parameter: toPlain(parameter), ...latest } satisfies Message)
  }

  // A choice of another window is taken over and never passed on: windows that did would go on changing each other.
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

  // What is posted by a page that goes away reaches nobody, but what it stores does.
  const endWithWindow = () => localStorage.setItem(ended, `${Date.now()}`)
  useEventListener('storage', ({ key }) => {
    if (key === ended) current.value = { dialog: '' }
  })

  /** Whether the user is at a dialog, and must not be led away from it. The list of tasks only shows how things go. */
  const isOccupied = computed(() => !['', 'task'].includes(current.value.dialog))

  return { endWithWindow, current: current as Readonly<ShallowRef<ShownDialog>>, isOccupied, change }
}

/** Only plain data reaches other windows, not what makes it reactive here. */
function toPlain(parameter: unknown) {
  return parameter ? JSON.parse(JSON.stringify(parameter)) : parameter
}
