import type { VersionManifest } from '#shared/versions/VersionManifest'

/** Creates a version file that inherits from `parent` and contains only what `child` adds. */
export function inherits(id: string, parent: VersionManifest, child: VersionManifest): VersionManifest {
  if ((parent.minecraftArguments && child.arguments) || (parent.arguments && child.minecraftArguments)) {
    throw new TypeError('Extends require two version in same format!')
  }
  const now = new Date().toISOString()
  const inherited = new Set(parent.libraries?.map(({ name }) => name))
  const result: VersionManifest = {
    id,
    time: now,
    releaseTime: now,
    type: child.type,
    mainClass: child.mainClass,
    inheritsFrom: parent.id,
    minimumLauncherVersion: Math.max(parent.minimumLauncherVersion ?? 0, child.minimumLauncherVersion ?? 0),
    libraries: child.libraries?.filter(({ name }) => !inherited.has(name)) ?? [],
  }
  if (parent.minecraftArguments) {
    result.minecraftArguments = mixinArgumentString(parent.minecraftArguments, child.minecraftArguments ?? '')
  } else if (parent.arguments) {
    result.arguments = child.arguments
  }
  return result
}

/** Merges two argument strings of old version files. If both set an option, `hi` wins, but all tweak classes are kept. */
export function mixinArgumentString(hi: string, lo: string): string {
  const values = new Map<string, string[]>()
  for (const text of [hi, lo]) {
    const words = text.split(' ')
    for (let i = 0; i < words.length; i += 2) {
      const known = values.get(words[i]) ?? []
      values.set(words[i], known)
      if (words[i + 1]) known.push(words[i + 1])
      else i--
    }
  }
  return [...values].flatMap(([key, all]) => (key === '--tweakClass' ? [...new Set(all)] : all.slice(0, 1)).map((value) => `${key} ${value}`)).join(' ')
}
