import type { RuntimeVersions } from '#shared/instances/Instance'
import type { DiagnoseServiceMethods, LibraryIssue } from '#shared/services/DiagnoseService'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import type { InstallInstruction } from './InstallInstruction.ts'
import { splitOptifine } from './splitOptifine.ts'

type Findings = Omit<InstallInstruction, 'instance' | 'runtime' | 'version' | 'java'>

/** Looks for all that is wrong with an installed version. An abort ends it after the step at hand. */
export async function diagnoseVersion(
  service: DiagnoseServiceMethods,
  version: ResolvedVersion,
  runtime: RuntimeVersions,
  signal?: AbortSignal,
): Promise<Findings> {
  const findings: Findings = { resolvedVersion: version.id }

  const jar = await service.diagnoseJar(version, 'client')
  signal?.throwIfAborted()
  if (jar) findings.jar = jar

  const profile = await service.diagnoseProfile(version.id, 'client')
  signal?.throwIfAborted()
  if (profile) return { ...findings, profile }

  const libraries = await service.diagnoseLibraries(version)
  signal?.throwIfAborted()
  Object.assign(findings, sortLibraries(libraries, { ...runtime, minecraft: version.minecraftVersion }))

  const { index, assets } = await service.diagnoseAssets(version)
  signal?.throwIfAborted()
  if (index) findings.assetIndex = index
  else if (assets.length) findings.assets = assets
  return findings
}

/** The libraries of these loaders cannot be downloaded: their installers make them. */
export function sortLibraries(issues: LibraryIssue[], runtime: RuntimeVersions): Findings {
  const { minecraft, forge = '' } = runtime
  const { type, patch } = splitOptifine(runtime)
  const optifineIssues = issues.filter(({ library }) => library.groupId === 'optifine')
  const forgeIssues = issues.filter(({ library }) => isForgeClient(library))
  const others = issues.filter((issue) => !optifineIssues.includes(issue) && !forgeIssues.includes(issue))
  return {
    ...(others.length && { libriares: others }),
    ...(optifineIssues.length && { optifine: { minecraft, type, patch } }),
    ...(forgeIssues.length && { forge: { minecraft, version: forge } }),
  }
}

const isForgeClient = ({ groupId, artifactId, classifier }: LibraryIssue['library']) =>
  groupId === 'net.minecraftforge' && ['forge', 'minecraftforge'].includes(artifactId) && ['client', ''].includes(classifier)
