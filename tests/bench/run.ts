import { readdir } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { Benchmark } from './Benchmark.ts'

// Runs the benchmarks:
// npm run bench            all of them
// npm run bench -- start   only those whose file names begin with "start"

const wanted = process.argv.slice(3)
const files = (await readdir(import.meta.dirname)).filter((name) => name.endsWith('.bench.ts'))

for (const file of files.sort()) {
  if (wanted.length > 0 && !wanted.some((name) => file.startsWith(name))) continue
  console.log(`\n${basename(file, '.bench.ts')}`)
  try {
    const { default: measure }: { default: Benchmark } = await import(/* @vite-ignore */ join(import.meta.dirname, file))
    for (const { what, ours, beside, goal, isMet } of await measure()) {
      console.log(`  ${what}: ${ours}${beside ? ` beside ${beside}` : ''} (goal: ${goal}) ${isMet ? 'met' : 'MISSED'}`)
    }
  } catch (error) {
    console.log('  FAILED:', error)
    process.exitCode = 1
  }
}
// Ends the process even if a benchmark left something open.
process.exit()
