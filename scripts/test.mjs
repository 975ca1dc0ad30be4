// Builds the program, checks types and style, and runs all tests. The last line of output is a summary.
import { colors, count, finish, run, test } from './testRun.mjs'

const [isBuilt, ...checks] = await Promise.all([
  run(['scripts/build.mjs']),
  run(['scripts/typecheck.mjs']),
  run(['node_modules/eslint/bin/eslint.js', '.', ...colors]),
  run(['node_modules/prettier/bin/prettier.cjs', '--check', '--log-level=warn', '.']),
])
checks.forEach(count)

if (isBuilt) {
  // Half of the cores stay free for the journeys, whose windows have to respond in time.
  await Promise.all([test(['--project', 'journeys']), test(['--project', 'unit', '--maxWorkers=50%'])])
} else {
  console.error('The program could not be built, so no journey was made.')
  count(false)
  await test(['--project', 'unit'])
}
finish()
