import type { Platform } from '../../core/LauncherApp.ts'

// Names of the files of a release on the update server. `npm run pack` creates these files.

export const PLATFORM_WORDS: Record<Platform['os'], string> = { windows: 'win', osx: 'mac', linux: 'linux' }
const PROCESSOR_SUFFIXES: Record<string, string> = { arm64: '-arm64', ia32: '-ia32' }

export const getArchiveName = (version: string, os: Platform['os'], processor = '') =>
  `app-${version}-${PLATFORM_WORDS[os]}${PROCESSOR_SUFFIXES[processor] ?? ''}.asar`

/** @param tag name of the release, such as "v1.2.0" */
export function getArchiveUrl(baseUrl: string, tag: string, { os, arch }: Platform): string {
  const release = tag.replace(/-v(?=\d)/, '-')
  return `${baseUrl.replace('/auto', '')}/${os}/${release}/${getArchiveName(release.replace(/^\D+/, ''), os, arch)}`
}
