import { isMarketApiError } from '#shared/market/MarketClient'
import { ExplainedFailure } from '../../shell/notifications/ExplainedFailure.ts'
import { type GameFit, getNeighbours, getOtherLoaders, KNOWN_LOADERS, type Suitability, suitsGame } from '../GameFit.ts'
import type { ProjectKind } from '../projectKinds.ts'
import type { Need, NeedsMarket, ProjectNames } from './NeedsMarket.ts'

/** A project that the mod depends on, directly or through other projects. */
interface Named<Project> extends ProjectNames {
  id: string
  project: Project
  /** Whether the mod cannot run without the project: all dependencies that lead to it are required. */
  isRequired: boolean
  /** Title of the project that needs this one. Missing if the mod itself needs it. */
  parent?: string
}

/** A dependency that can be installed with the mod. */
export interface Dependency<Project, Version> extends Named<Project> {
  version: Version
  /** Whether the mod that needs the project names exactly this version of it. */
  isNamed: boolean
}

/** A dependency of another kind, such as a mod that a resource pack needs. Users install it themselves, on the page of its kind. */
export interface Companion<Project> extends Named<Project> {
  kind: ProjectKind
}

interface WalkOptions {
  fit: GameFit
  kind: ProjectKind
  /** Title of the mod whose dependencies are looked up, for error messages. */
  title?: string
  /** Whether the instance already has a project, or a replacement for it. */
  has(project: { id: string } & Partial<ProjectNames>): boolean
  /** Skips optional and installed projects, together with their own dependencies. */
  onlyMissing?: boolean
}

/** A dependency to look up, with the game versions and mod loaders of the file that needs it. */
type Step = Need & { parent?: string; needer: Suitability }

/**
 * Finds all dependencies of a version, each project once and the required ones first. `lacking` lists required ones that cannot be
 * installed, and `failures` those for which the market did not answer. Dependencies that exist only for other mod loaders are ignored.
 */
export async function walkNeeds<Project, Version>(market: NeedsMarket<Project, Version>, start: Version, options: WalkOptions) {
  const described = market.describeVersion(start)
  const { fit, kind, has, onlyMissing, title = described.title } = options
  const dependencies: Dependency<Project, Version>[] = []
  const companions: Companion<Project>[] = []
  const lacking: ExplainedFailure[] = []
  const failures: ExplainedFailure[] = []
  const seen = new Set([described.projectId])
  const optional: Step[] = []

  async function take(step: Step, isRequired: boolean): Promise<Dependency<Project, Version> | Companion<Project> | ExplainedFailure | undefined> {
    const { projectId: id, parent, needer } = step
    if (onlyMissing && has({ id })) return undefined
    let names: ProjectNames | undefined
    const fail = (key: string, cause?: unknown) =>
      isRequired && !has({ id, ...names })
        ? Object.assign(new ExplainedFailure(key, { name: parent ?? title, dependency: names?.title ?? id, minecraft: fit.minecraft }), { cause })
        : undefined
    try {
      const project = await market.getProject(id)
      const { kind: itsKind = kind, ...itsNames } = market.describeProject(project)
      names = itsNames
      if (onlyMissing && has({ id, ...names })) return undefined
      const found = { id, ...names, project, isRequired, parent }
      if (itsKind !== kind) return { ...found, kind: itsKind }
      const chosen = await chooseVersion(market, step, fit)
      if (chosen) return { ...found, ...chosen }
      if (!isRequired) return undefined
      // Authors often list the libraries of all their files for each of them, also those for other mod loaders.
      const isForGame = (await market.getVersions(id, { ...fit, minecraft: '' })).length > 0
      const elsewhere = getOtherLoaders(fit, isForGame ? needer.loaders : KNOWN_LOADERS)
      return elsewhere && (await chooseVersion(market, step, elsewhere)) ? undefined : fail('dependencies.noVersion')
    } catch (error) {
      return fail('dependencies.noAnswer', error)
    }
  }

  /** Looks up dependencies, and then what they depend on, level by level, so that the order of the market's answers does not matter. */
  async function follow(steps: Step[], isRequired: boolean) {
    const level = new Map<string, Step>()
    for (const step of steps.filter((each) => !seen.has(each.projectId))) {
      if (isRequired && !step.isRequired) optional.push(step)
      else level.set(step.projectId, { ...step, ...level.get(step.projectId), versionId: level.get(step.projectId)?.versionId ?? step.versionId })
    }
    for (const id of level.keys()) seen.add(id)
    const next: Step[] = []
    for (const found of await Promise.all([...level.values()].map((step) => take(step, isRequired)))) {
      if (found instanceof ExplainedFailure) (isFinal(found) ? lacking : failures).push(found)
      else if (found && 'kind' in found) companions.push(found)
      else if (found) {
        dependencies.push(found)
        next.push(...listSteps(market.describeVersion(found.version), found.title))
      }
    }
    if (next.length) await follow(next, isRequired)
  }

  // Required dependencies come first, so that a project that is both required and optional counts as required.
  await follow(listSteps(described), true)
  if (!onlyMissing) await follow(optional, false)
  return { dependencies, companions, lacking, failures }
}

/** Whether a retry would fail in the same way, as the market lacks the project or a suitable file of it. */
function isFinal({ cause }: ExplainedFailure): boolean {
  return !cause || (isMarketApiError(cause) ? cause.status === 404 : cause instanceof ExplainedFailure && cause.key === 'errors.NotFoundError')
}

const listSteps = ({ needs, ...needer }: Suitability & { needs: Need[] }, parent?: string): Step[] => needs.map((need) => ({ ...need, parent, needer }))

/** Chooses the version of a dependency. A mod for several versions of the game may name a file that is for only one of them. */
async function chooseVersion<Version>(market: NeedsMarket<unknown, Version>, { projectId, versionId, needer }: Step, game: GameFit) {
  for (const fit of [game, ...getNeighbours(game, needer)]) {
    const versions = await market.getVersions(projectId, fit)
    const named = versionId && (versions.find((each) => market.describeVersion(each).id === versionId) ?? (await market.getVersion?.(versionId)))
    if (named && (versions.includes(named) || suitsGame(fit, market.describeVersion(named)))) return { version: named, isNamed: true }
    if (versions.length) return { version: versions[0], isNamed: false }
  }
  return undefined
}
