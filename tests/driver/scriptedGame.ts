/*
 * Writes the files of a minimal game version by hand, so that a launcher can start it and a test
 * decides when its script runs. The version lists no libraries or arguments.
 */
import { chmod, mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Home } from './Home.ts'

/** Creates a game without installation, whose Java is a shell script. The script waits until `goOn` is called. */
export async function createScriptedGame(home: Home, script: string) {
  const folder = join(home.games, 'versions/scripted')
  const [java, gameDirectory, signal] = ['java', 'instance', 'signal'].map((name) => home.path(name))
  const version = { id: 'scripted', type: 'release', mainClass: 'Main', arguments: { game: [], jvm: [] }, libraries: [] }
  for (const path of [folder, gameDirectory]) await mkdir(path, { recursive: true })
  await writeFile(join(folder, 'scripted.json'), JSON.stringify(version))
  await writeFile(join(folder, 'scripted.jar'), '')
  await writeFile(java, `#!/bin/sh\nuntil [ -e '${signal}' ]; do sleep 0.1; done\n${script}\n`)
  await chmod(java, 0o755)
  return {
    request: { version: 'scripted', gameDirectory, java },
    // The signal file stays, so every later start runs the script without waiting. Tests may call
    // this before the launch.
    goOn: () => writeFile(signal, ''),
  }
}
