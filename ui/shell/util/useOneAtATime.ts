import { ref } from 'vue'

/** Runs one action at a time. Calls during a running action are ignored, such as the second click of a double click. */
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
