// One run of checks and tests: starts them, counts what they find, and tells it in the last line.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { closeSync, mkdtempSync, openSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'

/** After so many seconds a step counts as hanging. On a slow machine, either half of the tests takes many minutes. */
const LIMIT = '1800'

/** How a Node is started, and what it calls a file. One that cannot write to pipes has an `outputFile`. */
const THIS_NODE = { command: [process.execPath], env: process.env, toPath: (path) => path }

export const colors = process.stdout.isTTY ? ['--color'] : []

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
export async function run(args, { command, env, outputFile } = THIS_NODE) {
  if (isInterrupted) return false
  // Not to the terminal itself, since several that redraw the screen would do so over each other.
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
  // Somebody whom it left behind may hold its output open.
  await Promise.race([closed, sleep(1000)])
  if (code === 124 || code === 137) console.error(`"${args.join(' ')}" hung, and was ended.`)
  return code === 0
}

/** Counts a step that is no test. */
export function count(succeeded) {
  if (succeeded) passed++
  else failed++
}

/** Runs the tests that these options of Vitest choose. */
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
    // A test file that cannot be read, or an error outside every test, fails the run without a failed test.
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
