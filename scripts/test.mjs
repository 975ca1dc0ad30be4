// Builds the program, checks types and style and runs all tests. The last line tells how many checks and tests passed and failed.
import { colors, count, finish, run, test } from './testRun.mjs'

const [isBuilt, ...checks] = await Promise.all([
  run(['scripts/build.mjs']),
  run(['scripts/typecheck.mjs']),
  run(['node_modules/eslint/bin/eslint.js', '.', ...colors]),
  run(['node_modules/prettier/bin/prettier.cjs', '--check', '--log-level=warn', '.']),
])
checks.forEach(count)

if (isBuilt) {
  // The journeys need the other cores: in a window, nothing may come late.
  await Promise.all([test(['--project', 'journeys']), test(['--project', 'unit', '--maxWorkers=50%'])])
} else {
  console.error('The program could not be built, so no journey was made.')
  count(false)
  await test(['--project', 'unit'])
}
finish()
