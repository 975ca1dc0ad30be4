import { statfs } from 'node:fs/promises'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { kGameDataPath, kSettings, type PathResolver } from '../../core/registry/keys.ts'

/** Nothing can be installed, and hardly anything played, with less room. In bytes. */
const ROOM = 100 * 1024 * 1024

const INTERVAL = 5000

/** Takes back the warning that the disk is full once there is room again. */
export async function pluginFullDisk(app: LauncherApp) {
  let getGamePath: PathResolver = () => app.appDataPath
  // The disk with the games may be away for as long as the launcher runs.
  void app.registry.get(kGameDataPath).then((getPath) => (getGamePath = getPath))
  const settings = await app.registry.get(kSettings)
  let timer: NodeJS.Timeout | undefined

  async function look() {
    const disks = await Promise.all([app.appDataPath, getGamePath()].map((folder) => statfs(folder)))
    if (disks.every(({ bavail, bsize }) => bavail * bsize >= ROOM)) settings.diskFullErrorSet(false)
  }

  settings.subscribe('diskFullErrorSet', (isFull) => {
    clearInterval(timer)
    // What is wrong with a disk that does not answer is told elsewhere.
    if (isFull) timer = setInterval(() => look().catch(() => {}), INTERVAL).unref()
  })
}
