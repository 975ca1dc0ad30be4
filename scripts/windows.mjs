// Runs tests with Node for Windows, under Wine. Arguments are passed on to Vitest, such as a part of a file's name.
import { startWine } from '../tests/wine/startWine.mjs'
import { count, finish, run, test } from './testRun.mjs'

const CONFIG = ['--config', 'tests/wine/vitest.config.ts']
const chosen = process.argv.slice(2)

const [isBuilt, wine] = await Promise.all([run(['scripts/build.mjs']), startWine(['unit', 'journeys'])])
const [first, second] = wine.nodes
try {
  if (!isBuilt) count(false)
  else if (chosen.length > 0) await test([...CONFIG, ...chosen], first)
  else await Promise.all([test([...CONFIG, '--project', 'unit', '--maxWorkers=50%'], first), test([...CONFIG, '--project', 'journeys'], second)])
} finally {
  await wine.end()
}
finish()
