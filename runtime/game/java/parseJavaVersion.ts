export interface JavaVersionNumber {
  /** Version as the runtime prints it, such as "1.8.0_302", "17.0.8" or "21". */
  version: string
  majorVersion: number
  /** Number of the update, such as 302 in "1.8.0_302", or -1 if the version has none. */
  patch: number
}

/** Parses the output of `java -version`, or the JAVA_VERSION line of a runtime's "release" file. */
export function parseJavaVersion(text: string): JavaVersionNumber | undefined {
  // Other numbers may come before the version: Java first prints the options that it takes from environment variables.
  const stated = /(?:version |JAVA_VERSION=)"([^"]+)"/.exec(text)?.[1]
  const [version, first, second, third, update = -1] = /(\d+)\.(\d+)\.(\d+)(?:_(\d+))?/.exec(stated ?? text) ?? []
  if (version) {
    // Up to Java 8, the major version is the second number, as in "1.8.0".
    const [majorVersion, patch] = first === '1' ? [second, update] : [first, third]
    return { version, majorVersion: Number(majorVersion), patch: Number(patch) }
  }
  // The first release of a major version has only one number, such as "21".
  const major = /^\d+/.exec(stated ?? '')?.[0]
  return major ? { version: major, majorVersion: Number(major), patch: -1 } : undefined
}
