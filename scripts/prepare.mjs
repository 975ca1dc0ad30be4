// Installs the packages and programs that a fresh clone lacks: node scripts/prepare.mjs start|test|windows
// This script runs before any package is installed, so it uses only Node.
import { installPackages } from './packages.mjs'
import { installPrograms } from './programs.mjs'

const [major, minor] = process.versions.node.split('.').map(Number)
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`Node 20.19 or later is needed; this is ${process.version}.`)
  process.exit(1)
}

process.chdir(`${import.meta.dirname}/..`)
// Waits for both installations even if one fails: an interrupted apt-get would leave the system in a broken state.
for (const { reason } of await Promise.allSettled([installPackages(), installPrograms(process.argv[2])])) {
  if (!reason) continue
  console.error(reason.message)
  process.exitCode = 1
}
