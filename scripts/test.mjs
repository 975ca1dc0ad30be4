// Checks types and style, then runs all tests. The last line tells how many checks and tests passed and failed.
import { spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

let passed = 0
let failed = 0
let skipped = 0

/** Runs one of the package's programs and tells whether it succeeded. */
const run = (program, ...args) =>
  new Promise((resolve) => {
    const child = spawn(process.execPath, [program, ...args], { stdio: 'inherit' })
    child.on('exit', (code) => resolve(code === 0))
  })

const count = (succeeded) => (succeeded ? passed++ : failed++)

const checks = await Promise.all([run('scripts/typecheck.mjs'), run('node_modules/eslint/bin/eslint.js', '.')])
checks.forEach(count)

const folder = mkdtempSync(join(tmpdir(), 'tests-'))
try {
  const results = join(folder, 'results.json')
  const succeeded = await run('node_modules/vitest/vitest.mjs', 'run', '--reporter=default', '--reporter=json', `--outputFile=${results}`)
  const { numPassedTests, numFailedTests, numPendingTests } = JSON.parse(readFileSync(results, 'utf8'))
  passed += numPassedTests
  skipped += numPendingTests
  // A test file that cannot be read, or an error outside every test, fails the run without a failed test.
  failed += numFailedTests || (succeeded && numPassedTests > 0 ? 0 : 1)
} catch (error) {
  console.error(`The tests gave no results: ${error.message}`)
  failed++
} finally {
  rmSync(folder, { recursive: true, force: true })
}

console.log(`${passed} passed, ${failed} failed${skipped ? `, ${skipped} skipped` : ''}`)
process.exit(failed === 0 ? 0 : 1)
