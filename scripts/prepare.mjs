// Gets what a bare clone lacks, packages and programs: node scripts/prepare.mjs start|test|windows
// It runs before anything is installed, so it uses nothing but Node.
import { installPackages } from './packages.mjs'
import { installPrograms } from './programs.mjs'

const [major, minor] = process.versions.node.split('.').map(Number)
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`Node 20.19 or later is needed; this is ${process.version}.`)
  process.exit(1)
}

process.chdir(`${import.meta.dirname}/..`)
// An installation that is cut off, since another has failed, would leave the system in disorder.
for (const { reason } of await Promise.allSettled([installPackages(), installPrograms(process.argv[2])])) {
  if (!reason) continue
  console.error(reason.message)
  process.exitCode = 1
}
