import type { RuntimeVersions } from '#shared/instances/Instance'
import type { AssetIssue, InstallProfileReport, LibraryIssue, VersionIssue } from '#shared/services/DiagnoseService'
import type { JavaVersion } from '#shared/versions/ResolvedVersion'

/** What has to be installed before an instance can start. If `resolvedVersion` is the only optional field with a value, nothing is missing. */
export interface InstallInstruction {
  instance: string
  /** The game and the loaders that the instance needs. */
  runtime: RuntimeVersions
  /** Id of the version that the instance names, or empty. */
  version: string
  /** Id of the installed version that the instance starts with. Missing if that version is not installed. */
  resolvedVersion?: string
  /** The Java that has to be installed. */
  java?: JavaVersion
  jar?: VersionIssue
  /** An unfinished installation of a mod loader, if there is one. The fields below are then unknown. */
  profile?: InstallProfileReport
  /** Missing or damaged libraries, except those of OptiFine and Forge. */
  libriares?: LibraryIssue[]
  /** Set if OptiFine has to be installed again. */
  optifine?: { minecraft: string; type: string; patch: string }
  /** Set if Forge has to be installed again. */
  forge?: { minecraft: string; version: string }
  /** Set if the index of the game's assets is missing or damaged. `assets` is then unknown. */
  assetIndex?: VersionIssue
  assets?: AssetIssue[]
}
