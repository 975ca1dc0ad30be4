import { parseVersion } from '../versions/mavenVersion.ts'
import type { JavaVersion, ResolvedVersion } from '../versions/ResolvedVersion.ts'
import type { JavaRecord } from './JavaRecord.ts'

export enum JavaCompatibility {
  Matched = 0,
  MayIncompatible = 1,
  VeryLikelyIncompatible = 2,
}

type JavaTest = (java: Pick<JavaRecord, 'majorVersion' | 'arch'>) => boolean

interface JavaPreference {
  /** Tells whether a Java runtime fully suits the game version. */
  match: JavaTest
  /** Tells whether the game version may work with a Java runtime. */
  okay: JavaTest
  /** The Java versions that `match` accepts, as a text for the user, such as ">=16". */
  requirement: string
}

export interface AutoSelectedJava {
  preference: JavaPreference
  /** The Java runtime to install if `java` is absent, as no known one fits. */
  javaVersion: JavaVersion
  java?: JavaRecord
  /** Whether the launcher knows no Java runtime at all. */
  noJava?: boolean
  /** Whether Java was chosen only by the game's version number, as the version is not installed yet. */
  noVersion: boolean
}

interface AutoOrManualJava {
  auto: AutoSelectedJava
  /** The Java runtime at the path that the user set. */
  java?: JavaRecord
  quality?: JavaCompatibility
}

export const isJavaFor = ({ majorVersion, arch }: JavaVersion, java: Pick<JavaRecord, 'majorVersion' | 'arch'>) =>
  java.majorVersion === majorVersion && (!arch || !java.arch || java.arch === arch)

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
  // Snapshots such as 21w37a have no minor number, and versions such as 26.1 have another scheme. Both are newer than 1.17.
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

/** Ranks Java runtimes that all fit the game. 32-bit Java cannot use enough memory for many mods, and the game runs worse on OpenJ9. */
const countDrawbacks = ({ arch, path }: JavaRecord) => (arch === 'x86' ? 2 : 0) + (path.includes('openj9') ? 1 : 0)

/** Returns the best of the valid Java runtimes, and how well it fits the game version. */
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

/** Selects a known Java runtime only if it fully fits the game. Otherwise the launcher should install the right one. */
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

/** Returns the automatic choice of Java, and the runtime at the path that the user set, if any. */
export async function getAutoOrManuallJava(
  auto: AutoSelectedJava,
  resolveJava: (path: string) => Promise<Omit<JavaRecord, 'valid'> | undefined>,
  javaPath?: string,
): Promise<AutoOrManualJava> {
  if (!javaPath) return { auto }
  const java = await resolveJava(javaPath)
  if (!java) return { auto, java: { valid: false, path: javaPath, version: '', majorVersion: -1 } }
  const { match, okay } = auto.preference
  const quality = match(java) ? JavaCompatibility.Matched : okay(java) ? JavaCompatibility.MayIncompatible : JavaCompatibility.VeryLikelyIncompatible
  return { auto, java: { ...java, valid: true }, quality }
}
