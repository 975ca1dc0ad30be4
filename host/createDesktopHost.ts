import { join } from 'node:path'
import { ChromiumHost } from './chromium/ChromiumHost.ts'
import type { DesktopHost } from './DesktopHost.ts'

interface DesktopHostOptions {
  /** The name of the launcher's data folder, by which the desktop knows its windows too. */
  name: string
  /** The name that users see. */
  title: string
  version: string
  /** The origin of the launcher's own pages, which may do what browsers allow to https alone. */
  trustedOrigin: string
  /** How the addresses of all files begin that never change. The browser may keep these. */
  lastingFiles: string
  /** The folder of the programs that are installed into pages; by default the one beside the main program's. */
  pageProgramFolder?: string
}

export function createDesktopHost(options: DesktopHostOptions): DesktopHost {
  return new ChromiumHost({ pageProgramFolder: join(import.meta.dirname, '../bridge'), ...options })
}
