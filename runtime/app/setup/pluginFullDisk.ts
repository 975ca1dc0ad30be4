import { statfs } from 'node:fs/promises'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { kGameDataPath, kSettings, type PathResolver } from '../../core/registry/keys.ts'

/** Free space, in bytes, from which a disk no longer counts as full. */
const ROOM = 100 * 1024 * 1024

const INTERVAL = 5000

/** Hides the warning about a full disk when there is enough space again. */
export async function pluginFullDisk(app: LauncherApp) {
  let getGamePath: PathResolver = () => app.appDataPath
  // The path is not awaited: the disk with the games may be missing as long as the launcher runs.
  void app.registry.get(kGameDataPath).then((getPath) => (getGamePath = getPath))
  const settings = await app.registry.get(kSettings)
  let timer: NodeJS.Timeout | undefined

  async function look() {
    const disks = await Promise.all([app.appDataPath, getGamePath()].map((folder) => statfs(folder)))
    if (disks.every(({ bavail, bsize }) => bavail * bsize >= ROOM)) settings.diskFullErrorSet(false)
  }

  settings.subscribe('diskFullErrorSet', (isFull) => {
    clearInterval(timer)
    // A disk that does not answer is reported by `rememberGames`.
    if (isFull) timer = setInterval(() => look().catch(() => {}), INTERVAL).unref()
  })
}
