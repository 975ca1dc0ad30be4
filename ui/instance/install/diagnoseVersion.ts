/*
 * Checks an installed version through the diagnose service and reduces the answers to the fields
 * of an install instruction. Apart from `resolvedVersion`, a field is present only if something is
 * wrong. The sorting of library issues is a function of its own because the installer's repair
 * uses it too, to decide which loaders to install again.
 */
import type { RuntimeVersions } from '#shared/instances/Instance'
import type { DiagnoseServiceMethods, LibraryIssue } from '#shared/services/DiagnoseService'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import type { InstallInstruction } from './InstallInstruction.ts'
import { splitOptifine } from './splitOptifine.ts'

type Findings = Omit<InstallInstruction, 'instance' | 'runtime' | 'version' | 'java'>

/** Finds everything that is missing or damaged in an installed version. All checks run at the same time, as the user is waiting. */
export async function diagnoseVersion(service: DiagnoseServiceMethods, version: ResolvedVersion, runtime: RuntimeVersions): Promise<Findings> {
  const [jar, profile, libraries, { index, assets }] = await Promise.all([
    service.diagnoseJar(version, 'client'),
    service.diagnoseProfile(version.id, 'client'),
    service.diagnoseLibraries(version),
    service.diagnoseAssets(version),
  ])
  const findings: Findings = { resolvedVersion: version.id, ...(jar && { jar }) }
  // An unfinished loader installation outweighs the library and asset results, which are dropped
  // here. A problem with the jar is still reported.
  if (profile) return { ...findings, profile }
  // The game version is taken from the installed version and replaces the one in `runtime`. An
  // issue with the index hides the list of assets.
  return {
    ...findings,
    ...sortLibraries(libraries, { ...runtime, minecraft: version.minecraftVersion }),
    ...(index ? { assetIndex: index } : assets.length && { assets }),
  }
}

/** Separates the libraries of OptiFine and Forge. They cannot be downloaded, as their installers generate them. */
export function sortLibraries(issues: LibraryIssue[], runtime: RuntimeVersions): Findings {
  const { minecraft, forge = '' } = runtime
  const { type, patch } = splitOptifine(runtime)
  const optifineIssues = issues.filter(({ library }) => library.groupId === 'optifine')
  const forgeIssues = issues.filter(({ library }) => isForgeClient(library))
  const others = issues.filter((issue) => !optifineIssues.includes(issue) && !forgeIssues.includes(issue))
  // An empty group has the length 0, and spreading 0 adds no key, so callers can test whether a
  // field is there.
  return {
    ...(others.length && { libriares: others }),
    ...(optifineIssues.length && { optifine: { minecraft, type, patch } }),
    ...(forgeIssues.length && { forge: { minecraft, version: forge } }),
  }
}

/**
 * A library of Forge with another classifier, such as `universal`, counts as an ordinary one and
 * ends up in `libriares`.
 */
const isForgeClient = ({ groupId, artifactId, classifier }: LibraryIssue['library']) =>
  groupId === 'net.minecraftforge' && ['forge', 'minecraftforge'].includes(artifactId) && ['client', ''].includes(classifier)
