// Runs a TypeScript program of this repository: node scripts/run.mjs tests/bench/run.ts
import { resolve } from 'node:path'
import { runnerImport } from 'vite'

await runnerImport(resolve(process.argv[2]))
