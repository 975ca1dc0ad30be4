import { afterAll, vi } from 'vitest'
import { LONGEST_WAIT } from './longestWait.ts'

// Test files share a process one after another, since starting one for each takes longer than most of them. Each file still
// gets modules of its own, and what it has changed for the whole process ends with it.
vi.resetModules()

const { waitFor } = vi
vi.waitFor = (check, options) => waitFor(check, typeof options === 'number' ? options : { timeout: LONGEST_WAIT, ...options })

afterAll(() => {
  vi.waitFor = waitFor
  vi.useRealTimers()
  vi.unstubAllEnvs()
  vi.unstubAllGlobals()
})
