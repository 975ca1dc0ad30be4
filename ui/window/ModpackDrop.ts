import { defineComponent } from 'vue'
import { useFileDrop } from '../content/useFileDrop.ts'

/** Takes modpacks that are dropped on a page without a use for files. There is nothing to see of it. */
export const ModpackDrop = defineComponent(() => {
  useFileDrop()
  return () => undefined
})
