import { monitorEventLoopDelay } from 'node:perf_hooks'
import { isMainThread } from 'node:worker_threads'

// Loaded into a launcher by a benchmark: on a signal, its main process tells for how many milliseconds it has answered nobody
// at the longest since the last time.

if (isMainThread && process.argv[1]?.endsWith('start.mjs')) {
  const delays = monitorEventLoopDelay({ resolution: 1 })
  delays.enable()
  process.on('SIGUSR2', () => {
    console.log(`Longest stall: ${Math.round(delays.max / 1e6)} ms`)
    delays.reset()
  })
}
