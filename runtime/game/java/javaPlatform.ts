export interface JavaPlatform {
  os: string
  arch: string
  /** Whether this is a Linux with musl as its C library, such as Alpine. It cannot run builds for glibc. */
  isMusl: boolean
}

export function getJavaPlatform(): JavaPlatform {
  return { os: process.platform, arch: process.arch, isMusl: process.platform === 'linux' && !hasGlibc() }
}

/** Whether a machine with an ARM processor can also run x64 programs. Windows and macOS emulate them. */
export const canRunX64 = ({ os, arch }: Pick<JavaPlatform, 'os' | 'arch'>) => arch === 'arm64' && os !== 'linux'

function hasGlibc(): boolean {
  // Without this option, the report looks up the host names of all open connections, which blocks the process.
  const report = Object.assign(process.report!, { excludeNetwork: true }).getReport() as any
  return !!report.header.glibcVersionRuntime
}
