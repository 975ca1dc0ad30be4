import { defineComponent } from 'vue'
import { useFileDrop } from '../content/useFileDrop.ts'

/** Invisible component that imports modpacks dropped on the window, unless the current page handles dropped files itself. */
export const ModpackDrop = defineComponent(() => {
  useFileDrop()
  return () => undefined
})
