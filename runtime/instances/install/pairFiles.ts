import type { InstalledFile, InstanceFile } from '#shared/instances/InstanceFile'
import { compareProjects, getProjects } from '#shared/instances/modIdentity'
import { getModName } from '#shared/instances/switchedMods'
import { isContentFile } from '../content/isContentFile.ts'

/** A file as it was installed from a modpack, a market or a friend, and as that source has it now. */
export interface FilePair {
  before?: InstalledFile
  now?: InstalledFile
}

/** Finds the path of a new file in the workspace. Returns undefined if the file could not be downloaded. */
export type FindStaged = (file: InstalledFile) => string | undefined

/** The file as its source has it, also if the game has it under another name or in another version. */
export const getOriginal = (file: InstalledFile): InstanceFile => file.original ?? file

/** Names and ids by which the next version of a file is recognised, the surest first. */
function getSigns(file: InstalledFile): string[][] {
  const original = getOriginal(file)
  const name = getModName(original)
  if (!isContentFile(original.path)) return [[name]]
  // The next version of "bees-1.20-1.jar" may be called "bees-1.21-2.jar".
  const withoutDigits = name.replace(/[\d.]+/g, '')
  // The next version of "bees-0.4-beta3-1.20.jar" may be "bees-0.5-1.21.jar". Only the first word can name a mod by a number, such
  // as "ae2".
  const words = name.replace(/\.[^./]+$/, '').replace(/(?<=[-_+ ])[^-_+ /]*\d[^-_+ /]*|[-_+ \d.]/g, '')
  return [[name], [withoutDigits], [words], [...getProjects(original), ...getProjects(file)]]
}

/**
 * Pairs the files in two lists from the same source with their next versions. Some projects have several mods, so each file is the
 * next version of at most one other.
 */
export function pairFiles(before: InstalledFile[], now: InstalledFile[]): FilePair[] {
  const left = new Map(now.map((file) => [getOriginal(file).path, file]))
  const pairs = before.map((file): FilePair => {
    const { path } = getOriginal(file)
    const next = left.get(path)
    left.delete(path)
    return { before: file, now: next }
  })
  const old = pairs.filter((pair) => !pair.now).map((pair) => ({ pair, original: getOriginal(pair.before!), signs: getSigns(pair.before!) }))
  const candidates = [...left.values()].map((file) => ({ file, original: getOriginal(file), signs: getSigns(file) }))
  for (const rank of [0, 1, 2, 3]) {
    const bySign = new Map<string, typeof candidates>()
    for (const each of candidates) for (const sign of each.signs[rank] ?? []) bySign.set(sign, [...(bySign.get(sign) ?? []), each])
    for (const { pair, original, signs } of old) {
      if (pair.now) continue
      const matches = (signs[rank] ?? []).flatMap((sign) => bySign.get(sign) ?? [])
      const next = matches.find((each) => left.has(each.original.path) && compareProjects(original, each.original) !== false)
      pair.now = next?.file
      if (next) left.delete(next.original.path)
    }
  }
  return [...pairs, ...[...left.values()].map((file) => ({ now: file }))]
}
