import { parseVersion } from '../versions/mavenVersion.ts'
import type { JavaVersion, ResolvedVersion } from '../versions/ResolvedVersion.ts'
import type { JavaRecord } from './JavaRecord.ts'

/** How well a Java runtime fits an instance. */
export enum JavaCompatibility {
  Matched = 0,
  MayIncompatible = 1,
  VeryLikelyIncompatible = 2,
}

type JavaTest = (java: Pick<JavaRecord, 'majorVersion' | 'arch'>) => boolean

interface JavaPreference {
  /** What fits best. */
  match: JavaTest
  /** What may do. */
  okay: JavaTest
  /** `match` in words that a user understands, such as ">=16". */
  requirement: string
}

export interface AutoSelectedJava {
  preference: JavaPreference
  /** The runtime to install when there is no `java`. */
  javaVersion: JavaVersion
  java?: JavaRecord
  /** No runtime is known at all. */
  noJava?: boolean
  /** The choice was made without a resolved version, by the game's number alone. */
  noVersion: boolean
}

interface AutoOrManualJava {
  auto: AutoSelectedJava
  /** What is at the path that the user set. */
  java?: JavaRecord
  quality?: JavaCompatibility
}

/** Whether a runtime is what a version asks for. */
export const isJavaFor = ({ majorVersion, arch }: JavaVersion, java: Pick<JavaRecord, 'majorVersion' | 'arch'>) =>
  java.majorVersion === majorVersion && (!arch || !java.arch || java.arch === arch)

/** Which Java a game version wants. */
function getVersionPreference(
  minecraft: string,
  _forge: string | undefined,
  version: Pick<ResolvedVersion, 'javaVersion'> | undefined,
): { javaVersion: JavaVersion; versionPref: JavaPreference } {
  const byNumber = getPreferenceByNumber(minecraft)
  const javaVersion = version?.javaVersion
  if (!javaVersion) return byNumber
  return {
    javaVersion,
    versionPref: {
      ...byNumber.versionPref,
      match: (java) => isJavaFor(javaVersion, java),
      requirement: `=${javaVersion.majorVersion}`,
    },
  }
}

function getPreferenceByNumber(minecraft: string): { javaVersion: JavaVersion; versionPref: JavaPreference } {
  const { majorVersion, minorVersion } = parseVersion(minecraft)
  // Snapshots such as 21w37a have no number, and ids such as 26.1 count differently; both are newer than 1.17.
  const minor = majorVersion === 1 && minorVersion !== undefined ? minorVersion : Infinity
  if (minor < 13) {
    return {
      javaVersion: { component: 'jre-legacy', majorVersion: 8 },
      versionPref: {
        match: (java) => java.majorVersion === 8,
        okay: (java) => java.majorVersion < 11,
        requirement: '=8',
      },
    }
  }
  if (minor < 17) {
    return {
      javaVersion: { component: 'jre-legacy', majorVersion: 8 },
      versionPref: {
        match: (java) => java.majorVersion >= 8 && java.majorVersion <= 16,
        okay: () => true,
        requirement: '>=8,<=16',
      },
    }
  }
  return {
    javaVersion: { component: 'java-runtime-alpha', majorVersion: 16 },
    versionPref: { match: (java) => java.majorVersion >= 16, okay: () => true, requirement: '>=16' },
  }
}

/** A 32-bit Java has no memory for more than a few mods. OpenJ9 runs the game too, but not as well. */
const countDrawbacks = ({ arch, path }: JavaRecord) => (arch === 'x86' ? 2 : 0) + (path.includes('openj9') ? 1 : 0)

/** The best of the runtimes that work, and how well it fits. */
function selectJavaByPreference(
  javas: readonly JavaRecord[],
  preference: Pick<JavaPreference, 'match' | 'okay'>,
): [java: JavaRecord | undefined, quality: JavaCompatibility] {
  const valid = javas.filter((java) => java.valid)
  const [matched] = valid.filter(preference.match).sort((one, other) => countDrawbacks(one) - countDrawbacks(other))
  if (matched) return [matched, JavaCompatibility.Matched]
  const fine = valid.find(preference.okay)
  return fine ? [fine, JavaCompatibility.MayIncompatible] : [valid[0], JavaCompatibility.VeryLikelyIncompatible]
}

/** Chooses only a runtime that fits fully: otherwise the right one is better installed. */
export function getAutoSelectedJava(
  javas: readonly JavaRecord[],
  minecraft: string,
  forge: string | undefined,
  version: Pick<ResolvedVersion, 'javaVersion'> | undefined,
): AutoSelectedJava {
  const { javaVersion, versionPref } = getVersionPreference(minecraft, forge, version)
  const choice = { preference: versionPref, javaVersion, noVersion: !version }
  if (javas.length === 0) return { ...choice, noJava: true }
  const [java, quality] = selectJavaByPreference(javas, versionPref)
  return java && quality === JavaCompatibility.Matched ? { ...choice, java: { ...java, valid: true } } : choice
}

/** Looks at the path that the user set, if any, beside the automatic choice. */
export async function getAutoOrManuallJava(
  auto: AutoSelectedJava,
  resolveJava: (path: string) => Promise<Omit<JavaRecord, 'valid'> | undefined>,
  javaPath?: string,
): Promise<AutoOrManualJava> {
  if (auto.noJava || !javaPath) return { auto }
  const java = await resolveJava(javaPath)
  if (!java) return { auto, java: { valid: false, path: javaPath, version: '', majorVersion: -1 } }
  const { match, okay } = auto.preference
  const quality = match(java) ? JavaCompatibility.Matched : okay(java) ? JavaCompatibility.MayIncompatible : JavaCompatibility.VeryLikelyIncompatible
  return { auto, java: { ...java, valid: true }, quality }
}
