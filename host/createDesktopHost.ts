import { join } from 'node:path'
import { ChromiumHost } from './chromium/ChromiumHost.ts'
import type { DesktopHost, DesktopHostOptions } from './DesktopHost.ts'

export function createDesktopHost(options: DesktopHostOptions): DesktopHost {
  return new ChromiumHost({ pageProgramFolder: join(import.meta.dirname, '../bridge'), ...options })
}
