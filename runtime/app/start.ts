import { existsSync } from 'node:fs'
import { pathToFileURL } from 'node:url'
import { startProgram } from '#host/system/programCommand'
import { provideScreen } from '#host/system/virtualScreen'
import { ProgramFolder } from './update/ProgramFolder.ts'

// Entry point of the program. Starts the installed update, or the program that came with this folder if there is none.

// Terminals may still set TMPDIR to a folder that was deleted. The browser for the windows would not start then.
const { TMPDIR } = process.env
if (TMPDIR && !existsSync(TMPDIR)) delete process.env.TMPDIR

await provideScreen()
const folder = ProgramFolder.ofProcess()
const update = await folder.findUpdate().catch(goBack)
if (update) await startUpdate(update)
else await import('./main.ts')

async function startUpdate(script: string) {
  // If the update fails to start, the next start has to use the version before.
  const startAnother = (code: number) => {
    if (code !== 1) return
    goBack('It has ended before it could show a window.')
    // If the folder is read-only, the failed update could not be marked, and would be started again and again.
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
  // On a full disk, the update could not be unpacked, but is intact. The next start with enough space unpacks it.
  if (!String(reason).includes('ENOSPC')) folder.putAside()
}
