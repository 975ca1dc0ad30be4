import { arch, platform, release } from 'node:os'

/** Operating system, as the rules in version files name it. */
export interface Platform {
  name: 'windows' | 'osx' | 'linux' | 'unknown'
  /** Version of the operating system, such as "10.0.19045". */
  version: string
  /** Processor architecture, such as "x64", "ia32" or "arm64". */
  arch: string
}

const NAMES: Partial<Record<NodeJS.Platform, Platform['name']>> = { darwin: 'osx', linux: 'linux', win32: 'windows' }

export function getPlatform(): Platform {
  return { name: NAMES[platform()] ?? 'unknown', version: release(), arch: arch() }
}
