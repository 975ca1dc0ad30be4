import { join } from 'node:path'
import { ChromiumHost } from './chromium/ChromiumHost.ts'
import type { DesktopHost } from './DesktopHost.ts'

interface DesktopHostOptions {
  /** Name of the launcher's data folder. The desktop also groups the launcher's windows by this name. */
  name: string
  /** Name of the launcher that users see. */
  title: string
  version: string
  /** Origin of the launcher's own pages. The browser gives them the features that are otherwise reserved for https. */
  trustedOrigin: string
  /** URL prefix of all files that never change. The browser may cache these. */
  lastingFiles: string
  /** Folder of the programs that are installed into pages. Default: the folder `bridge` beside that of the main program. */
  pageProgramFolder?: string
}

export function createDesktopHost(options: DesktopHostOptions): DesktopHost {
  return new ChromiumHost({ pageProgramFolder: join(import.meta.dirname, '../bridge'), ...options })
}
