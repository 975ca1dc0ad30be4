// Makes a bare clone ready: node scripts/prepare.mjs start|test
// It runs before anything is installed, so it uses nothing but Node.
import { installPackages } from './packages.mjs'
import { installPrograms } from './programs.mjs'

const [major, minor] = process.versions.node.split('.').map(Number)

try {
  if (major < 20 || (major === 20 && minor < 19)) throw new Error(`Node 20.19 or later is needed; this is ${process.version}.`)
  process.chdir(`${import.meta.dirname}/..`)
  installPackages()
  installPrograms(process.argv[2])
  const { buildOutdated } = await import('./build.mjs')
  await buildOutdated()
} catch (error) {
  console.error(error.message)
  process.exit(1)
}
