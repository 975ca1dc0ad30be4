// Runs tests on Windows' own Node, under Wine. Its arguments go to Vitest, such as part of a file's name.
import { startWine } from '../tests/wine/startWine.mjs'
import { finish, test } from './testRun.mjs'

const wine = await startWine()
try {
  await test(['--config', 'tests/wine/vitest.config.ts', ...process.argv.slice(2)], wine.node)
} finally {
  await wine.end()
}
finish()
