// Builds the program, checks types and style and runs all tests. The last line tells how many checks and tests passed and failed.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'

/** After so many seconds a step counts as hanging. On a slow machine, either half of the tests takes many minutes. */
const LIMIT = '1800'

let passed = 0
let failed = 0
let skipped = 0
/** The tests that passed only at their second try. */
const triedAgain = []

const running = new Set()
let isInterrupted = false
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
  process.on(signal, () => {
    isInterrupted = true
    for (const child of running) child.kill(signal)
  })
}

/** Runs one of the package's programs and tells whether it succeeded. */
async function run(...args) {
  if (isInterrupted) return false
  // Through pipes, since several that redraw the screen would do so over each other.
  const child = spawn('timeout', ['-k', '10', LIMIT, process.execPath, ...args], { stdio: ['ignore', 'pipe', 'pipe'] })
  child.stdout.on('data', (text) => process.stdout.write(text))
  child.stderr.on('data', (text) => process.stderr.write(text))
  running.add(child)
  const closed = once(child, 'close')
  const [code] = await once(child, 'exit')
  running.delete(child)
  // Somebody whom it left behind may hold its output open.
  await Promise.race([closed, sleep(1000)])
  if (code === 124 || code === 137) console.error(`"${args.join(' ')}" hung, and was ended.`)
  return code === 0
}

const colors = process.stdout.isTTY ? ['--color'] : []

/** Runs one half of the tests. */
async function test(project, ...options) {
  const folder = mkdtempSync(join(tmpdir(), 'tests-'))
  try {
    const results = join(folder, 'results.json')
    const reporters = ['--reporter=default', '--reporter=json', `--outputFile=${results}`]
    const succeeded = await run('node_modules/vitest/vitest.mjs', 'run', '--project', project, ...options, ...reporters, ...colors)
    const { numPassedTests, numFailedTests, numPendingTests, testResults } = JSON.parse(readFileSync(results, 'utf8'))
    const tests = testResults.flatMap(({ assertionResults }) => assertionResults)
    triedAgain.push(...tests.filter(({ status, failureMessages }) => status === 'passed' && failureMessages.length > 0))
    passed += numPassedTests
    skipped += numPendingTests
    // A test file that cannot be read, or an error outside every test, fails the run without a failed test.
    failed += numFailedTests || (succeeded && numPassedTests > 0 ? 0 : 1)
  } catch (error) {
    console.error(`The tests of "${project}" gave no results: ${error.message}`)
    failed++
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

const [isBuilt, ...checks] = await Promise.all([
  run('scripts/build.mjs'),
  run('scripts/typecheck.mjs'),
  run('node_modules/eslint/bin/eslint.js', '.', ...colors),
])
passed += checks.filter((succeeded) => succeeded).length
failed += checks.filter((succeeded) => !succeeded).length

if (isBuilt) {
  // The journeys need the other cores: in a window, nothing may come late.
  await Promise.all([test('journeys'), test('unit', '--maxWorkers=50%')])
} else {
  console.error('The program could not be built, so no journey was made.')
  failed++
  await test('unit')
}

for (const { title, failureMessages } of triedAgain) console.log(`This passed only at its second try: ${title}\n${failureMessages[0]}`)
console.log(`${passed} passed, ${failed} failed${skipped ? `, ${skipped} skipped` : ''}`)
process.exit(failed === 0 ? 0 : 1)
