import { defineAsyncComponent, type Component } from 'vue'
import type { DialogName } from './dialogs/DialogParameters.ts'

/** The dialogs that any page of the main window can show, each loaded when it is first shown. */
export const appDialogs: Partial<Record<DialogName, Component>> = {
  task: defineAsyncComponent(() => import('./tasks/AppTaskDialog.vue')),
}
