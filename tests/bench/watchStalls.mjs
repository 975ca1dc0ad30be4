import { monitorEventLoopDelay } from 'node:perf_hooks'
import { isMainThread } from 'node:worker_threads'

// Benchmarks load this script into a launcher. On SIGUSR2, it prints the longest time for which the main process was blocked
// since the last signal, in ms.

if (isMainThread && process.argv[1]?.endsWith('start.mjs')) {
  const delays = monitorEventLoopDelay({ resolution: 1 })
  delays.enable()
  process.on('SIGUSR2', () => {
    console.log(`Longest stall: ${Math.round(delays.max / 1e6)} ms`)
    delays.reset()
  })
}
