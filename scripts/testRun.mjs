// Runs checks and tests, counts their results, and prints a summary as the last line.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { closeSync, mkdtempSync, openSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'

/** Timeout for a step of the test run, in seconds. On a slow machine, unit tests and journeys each take many minutes. */
const LIMIT = '1800'

/** How to start Node, and how to convert a path for it. `outputFile` is set if this Node cannot write to pipes. */
const THIS_NODE = { command: [process.execPath], env: process.env, toPath: (path) => path }

export const colors = process.stdout.isTTY ? ['--color'] : []

let passed = 0
let failed = 0
let skipped = 0
/** Tests that failed first and passed when they were repeated. */
const triedAgain = []

const running = new Set()
let isInterrupted = false
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
  process.on(signal, () => {
    isInterrupted = true
    for (const child of running) child.kill(signal)
  })
}

/** Runs a script with Node, and returns whether it succeeded. */
export async function run(args, { command, env, outputFile } = THIS_NODE) {
  if (isInterrupted) return false
  // The output goes through this process, as several programs that redraw the terminal would overwrite each other.
  const output = outputFile ? openSync(outputFile, 'w') : 'pipe'
  const child = spawn('timeout', ['-k', '10', LIMIT, ...command, ...args], { env, stdio: ['ignore', output, output] })
  if (outputFile) closeSync(output)
  const writer = outputFile ? spawn('tail', ['-n', '+1', '-s', '0.2', '-f', `--pid=${child.pid}`, outputFile]) : child
  writer.stdout.on('data', (text) => process.stdout.write(text))
  writer.stderr.on('data', (text) => process.stderr.write(text))
  running.add(child)
  const closed = once(writer, 'close')
  const [code] = await once(child, 'exit')
  running.delete(child)
  // A process that the script left running may keep the output open.
  await Promise.race([closed, sleep(1000)])
  if (code === 124 || code === 137) console.error(`"${args.join(' ')}" hung, and was ended.`)
  return code === 0
}

/** Counts the result of a check that is not a test. */
export function count(succeeded) {
  if (succeeded) passed++
  else failed++
}

export async function test(options, node = THIS_NODE) {
  const folder = mkdtempSync(join(tmpdir(), 'tests-'))
  try {
    const results = join(folder, 'results.json')
    const reporters = ['--reporter=default', '--reporter=json', `--outputFile=${node.toPath(results)}`]
    const env = { ...node.env, ALL_TESTS: '1' }
    const succeeded = await run(['node_modules/vitest/vitest.mjs', 'run', ...options, ...reporters, ...colors], { ...node, env })
    const { numPassedTests, numFailedTests, numPendingTests, testResults } = JSON.parse(readFileSync(results, 'utf8'))
    const tests = testResults.flatMap(({ assertionResults }) => assertionResults)
    triedAgain.push(...tests.filter(({ status, failureMessages }) => status === 'passed' && failureMessages.length > 0))
    passed += numPassedTests
    skipped += numPendingTests
    // A test file that cannot be loaded, or an error outside of any test, makes the run fail without a failed test.
    failed += numFailedTests || (succeeded && numPassedTests > 0 ? 0 : 1)
  } catch (error) {
    console.error(`The tests of "${options.join(' ')}" gave no results: ${error.message}`)
    failed++
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

export function finish() {
  for (const { title, failureMessages } of triedAgain) console.log(`This passed only at its second try: ${title}\n${failureMessages[0]}`)
  console.log(`${passed} passed, ${failed} failed${skipped ? `, ${skipped} skipped` : ''}`)
  process.exit(failed === 0 ? 0 : 1)
}
