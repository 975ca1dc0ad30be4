// Checks the types of each part with its own compiler options.
import { spawn } from 'node:child_process'
import { resolve as resolvePath } from 'node:path'

/** Folder with the results of the last check, so that the compiler checks only changed files. */
const memory = 'node_modules/.cache/types'

const checks = [
  ['tsc', '-p', 'shared'],
  ['tsc', '-p', '.'],
  ['vue-tsc', '-p', 'ui'],
  // Tests of pages may use Node's types, the pages themselves may not.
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
