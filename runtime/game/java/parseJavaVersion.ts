export interface JavaVersionNumber {
  /** As the runtime writes it, such as "1.8.0_302", "17.0.8" or "21". */
  version: string
  majorVersion: number
  /** The number of the update; -1 when the version has none. */
  patch: number
}

/** Reads the version from what `java -version` prints, or from the line of it in a runtime's "release" file. */
export function parseJavaVersion(text: string): JavaVersionNumber | undefined {
  // Other numbers may come first: Java begins by repeating the options that it finds in the environment.
  const stated = /(?:version |JAVA_VERSION=)"([^"]+)"/.exec(text)?.[1]
  const [version, first, second, third, update = -1] = /(\d+)\.(\d+)\.(\d+)(?:_(\d+))?/.exec(stated ?? text) ?? []
  if (version) {
    // Up to Java 8, the major version was the second number.
    const [majorVersion, patch] = first === '1' ? [second, update] : [first, third]
    return { version, majorVersion: Number(majorVersion), patch: Number(patch) }
  }
  // The first release of a major version has no further numbers.
  const major = /^\d+/.exec(stated ?? '')?.[0]
  return major ? { version: major, majorVersion: Number(major), patch: -1 } : undefined
}
