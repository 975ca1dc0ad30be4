// Checks the types of every part under the rules that hold for it.
import { spawn } from 'node:child_process'

const checks = [
  ['tsc', '-p', 'shared'],
  ['tsc', '-p', '.'],
  ['vue-tsc', '-p', 'ui'],
]

const codes = await Promise.all(
  checks.map(
    ([program, ...args]) =>
      new Promise((resolve) =>
        spawn(process.execPath, [`node_modules/.bin/${program}`, ...args, '--noEmit'], { stdio: 'inherit' }).on('exit', resolve),
      ),
  ),
)
process.exit(codes.some((code) => code !== 0) ? 1 : 0)
