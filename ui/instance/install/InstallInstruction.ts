import type { RuntimeVersions } from '#shared/instances/Instance'
import type { AssetIssue, InstallProfileReport, LibraryIssue, VersionIssue } from '#shared/services/DiagnoseService'
import type { JavaVersion } from '#shared/versions/ResolvedVersion'

/** What an instance lacks before it can start. With none of the optional members but `resolvedVersion`, it lacks nothing. */
export interface InstallInstruction {
  /** The path of the instance. */
  instance: string
  /** What the instance wants. */
  runtime: RuntimeVersions
  /** The version that the instance names, if any. */
  version: string
  /** The installed version that the instance starts with. Absent: it is not installed. */
  resolvedVersion?: string
  /** The Java to install. */
  java?: JavaVersion
  jar?: VersionIssue
  /** An installer of a loader that has not done all of its work. What follows is then not known. */
  profile?: InstallProfileReport
  /** Those that are not for the two loaders below. */
  libriares?: LibraryIssue[]
  /** OptiFine must be installed anew. */
  optifine?: { minecraft: string; type: string; patch: string }
  /** Forge must be installed anew. */
  forge?: { minecraft: string; version: string }
  /** Without a sound index nothing is known about the assets. */
  assetIndex?: VersionIssue
  assets?: AssetIssue[]
}
