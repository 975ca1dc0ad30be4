import { existsSync } from 'node:fs'
import { pathToFileURL } from 'node:url'
import { startProgram } from '#host/system/programCommand'
import { provideScreen } from '#host/system/virtualScreen'
import { ProgramFolder } from './update/ProgramFolder.ts'

// What the user starts: the update that the launcher has installed, or else the program that came with this folder.

// A terminal may still name a folder for temporary files that is gone, and then no browser starts.
const { TMPDIR } = process.env
if (TMPDIR && !existsSync(TMPDIR)) delete process.env.TMPDIR

await provideScreen()
const folder = ProgramFolder.ofProcess()
const update = await folder.findUpdate().catch(goBack)
if (update) await startUpdate(update)
else await import('./main.ts')

async function startUpdate(script: string) {
  // Whatever is wrong with it, the next start must find a launcher that runs.
  const startAnother = (code: number) => {
    if (code !== 1) return
    goBack('It has ended before it could show a window.')
    // Or a folder that nobody can write to would start it for ever.
    if (!folder.hasUpdate) startProgram(process.argv.slice(2))
  }
  process.once('exit', startAnother)
  try {
    await import(pathToFileURL(script).href)
  } catch (error) {
    console.error(error)
    process.exit(1)
  }
  process.off('exit', startAnother)
}

function goBack(reason: unknown) {
  console.error('The installed update cannot start, so the launcher goes back to the version before.', reason)
  // On a full disk, nothing is wrong with the update: it is unpacked once there is room.
  if (!String(reason).includes('ENOSPC')) folder.putAside()
}
