import { afterAll, vi } from 'vitest'

// Test files share a process one after another, since starting one for each takes longer than most of them. Each file still
// gets modules of its own, and what it has changed for the whole process ends with it.
vi.resetModules()
afterAll(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
  vi.unstubAllGlobals()
})
