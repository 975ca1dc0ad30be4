import { ExplainedFailure } from '../../shell/notifications/ExplainedFailure.ts'
import { type GameFit, suitsGame } from '../GameFit.ts'
import type { Need, NeedsMarket, ProjectNames } from './NeedsMarket.ts'

/** A project that a mod has to do with, itself or through others. */
export interface Dependency<Project, Version> extends ProjectNames {
  id: string
  project: Project
  /** The one to install. */
  version: Version
  /** That version was asked for, and not just any. */
  isNamed: boolean
  /** Required steps alone lead to it. */
  isRequired: boolean
  /** The title of the project that needs it, unless that is the mod itself. */
  parent?: string
}

interface WalkOptions {
  fit: GameFit
  /** Of the mod, for those who read what it lacks. */
  title?: string
  /** Whether the game has a project. */
  has(project: { id: string } & Partial<ProjectNames>): boolean
  /** Leaves out what is optional, and what the game has, with all below it. */
  onlyMissing?: boolean
}

type Step = Need & { parent?: string }

/** Finds all that a version needs, each project once and the required ones first, and tells which of those cannot be had. */
export async function walkNeeds<Project, Version>(market: NeedsMarket<Project, Version>, start: Version, options: WalkOptions) {
  const { projectId, needs, title: versionTitle } = market.describeVersion(start)
  const { fit, has, onlyMissing, title = versionTitle } = options
  const dependencies: Dependency<Project, Version>[] = []
  const failures: ExplainedFailure[] = []
  const seen = new Set([projectId])
  const optional: Step[] = []

  async function take({ projectId: id, versionId, parent }: Step, isRequired: boolean): Promise<Dependency<Project, Version> | ExplainedFailure | undefined> {
    if (onlyMissing && has({ id })) return undefined
    let names: ProjectNames | undefined
    const fail = (key: string, cause?: unknown) =>
      isRequired && !has({ id, ...names })
        ? Object.assign(new ExplainedFailure(key, { name: parent ?? title, dependency: names?.title ?? id, minecraft: fit.minecraft }), { cause })
        : undefined
    try {
      const project = await market.getProject(id)
      names = market.describeProject(project)
      if (onlyMissing && has({ id, ...names })) return undefined
      const chosen = await chooseVersion(market, id, versionId, fit)
      return chosen ? { id, ...names, project, ...chosen, isRequired, parent } : fail('dependencies.noVersion')
    } catch (error) {
      return fail('dependencies.noAnswer', error)
    }
  }

  /** Level by level, so that nothing depends on which answer comes first. */
  async function follow(steps: Step[], isRequired: boolean) {
    const level = new Map<string, Step>()
    for (const step of steps.filter((each) => !seen.has(each.projectId))) {
      if (isRequired && !step.isRequired) optional.push(step)
      else level.set(step.projectId, { ...step, ...level.get(step.projectId), versionId: level.get(step.projectId)?.versionId ?? step.versionId })
    }
    for (const id of level.keys()) seen.add(id)
    const next: Step[] = []
    for (const found of await Promise.all([...level.values()].map((step) => take(step, isRequired)))) {
      if (found instanceof ExplainedFailure) failures.push(found)
      else if (found) {
        dependencies.push(found)
        next.push(...market.describeVersion(found.version).needs.map((need) => ({ ...need, parent: found.title })))
      }
    }
    if (next.length) await follow(next, isRequired)
  }

  // What is required has its place before an optional step can reach it.
  await follow(needs, true)
  if (!onlyMissing) await follow(optional, false)
  return { dependencies, failures }
}

/** A mod that runs in several games may name a version that is for another of them. */
async function chooseVersion<Version>(market: NeedsMarket<unknown, Version>, projectId: string, versionId: string | undefined, fit: GameFit) {
  const versions = await market.getVersions(projectId, fit)
  const named = versionId && (versions.find((each) => market.describeVersion(each).id === versionId) ?? (await market.getVersion?.(versionId)))
  if (named && (versions.includes(named) || suitsGame(fit, market.describeVersion(named)))) return { version: named, isNamed: true }
  return versions.length ? { version: versions[0], isNamed: false } : undefined
}
