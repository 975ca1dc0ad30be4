import { afterAll, vi } from 'vitest'
import { LONGEST_WAIT } from './longestWait.ts'

// Test files share one process, as starting one for each would take longer than most of them. So each file gets fresh modules,
// and global changes are reverted after it.
vi.resetModules()

const { waitFor } = vi
vi.waitFor = (check, options) => waitFor(check, typeof options === 'number' ? options : { timeout: LONGEST_WAIT, ...options })

afterAll(() => {
  vi.waitFor = waitFor
  vi.useRealTimers()
  vi.unstubAllEnvs()
  vi.unstubAllGlobals()
})
