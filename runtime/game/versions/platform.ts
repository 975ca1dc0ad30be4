import { arch, platform, release } from 'node:os'

/** A system as version files describe it in their rules. */
export interface Platform {
  name: 'windows' | 'osx' | 'linux' | 'unknown'
  /** The release text, such as "10.0.19045". */
  version: string
  /** Such as "x64", "ia32" or "arm64". */
  arch: string
}

const NAMES: Partial<Record<NodeJS.Platform, Platform['name']>> = { darwin: 'osx', linux: 'linux', win32: 'windows' }

/** The system that this program runs on. */
export function getPlatform(): Platform {
  return { name: NAMES[platform()] ?? 'unknown', version: release(), arch: arch() }
}
