import { ref } from 'vue'

/** Passes over what is asked for while something is under way, such as by the second half of a double click. */
export function useOneAtATime() {
  const isBusy = ref(false)
  async function run(action: () => Promise<unknown>) {
    if (isBusy.value) return
    isBusy.value = true
    try {
      await action()
    } finally {
      isBusy.value = false
    }
  }
  return { isBusy, run }
}
