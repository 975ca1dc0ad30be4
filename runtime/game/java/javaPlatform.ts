/** A system as the makers of Java tell their builds apart. */
export interface JavaPlatform {
  os: string
  arch: string
  /** Whether this is a Linux, such as Alpine, whose C library cannot run the builds for others. */
  isMusl: boolean
}

/** The system that this program runs on. */
export function getJavaPlatform(): JavaPlatform {
  return { os: process.platform, arch: process.arch, isMusl: process.platform === 'linux' && !hasGlibc() }
}

/** Whether a machine with an ARM processor runs programs for the usual ones, too. */
export const canRunX64 = ({ os, arch }: Pick<JavaPlatform, 'os' | 'arch'>) => arch === 'arm64' && os !== 'linux'

function hasGlibc(): boolean {
  // Otherwise the report looks up the names of all open connections, and everything waits for it.
  const report = Object.assign(process.report!, { excludeNetwork: true }).getReport() as any
  return !!report.header.glibcVersionRuntime
}
