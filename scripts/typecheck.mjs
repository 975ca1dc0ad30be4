// Checks the types of every part under the rules that hold for it.
import { spawn } from 'node:child_process'
import { resolve as resolvePath } from 'node:path'

/** What each check has found out, so that the next one only looks at what has changed. */
const memory = 'node_modules/.cache/types'

const checks = [
  ['tsc', '-p', 'shared'],
  ['tsc', '-p', '.'],
  ['vue-tsc', '-p', 'ui'],
  // Tests may use Node, and pages must not.
  ['vue-tsc', '-p', 'ui/tsconfig.tests.json'],
]

const codes = await Promise.all(
  checks.map(
    ([program, ...args]) =>
      new Promise((resolve) =>
        spawn(
          process.execPath,
          [`node_modules/.bin/${program}`, ...args, '--noEmit', '--incremental', '--tsBuildInfoFile', resolvePath(memory, args[1], 'checked.json')],
          { stdio: 'inherit' },
        ).on('exit', resolve),
      ),
  ),
)
process.exit(codes.some((code) => code !== 0) ? 1 : 0)
