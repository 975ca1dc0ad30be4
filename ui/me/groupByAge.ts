import type { Instance } from '#shared/instances/Instance'
import { TimeUnit } from '../shell/util/dates.ts'

/** The keys of their titles, and how long ago the games in them were played at most. */
const AGES = { 'instanceAge.today': TimeUnit.Day, 'instanceAge.threeDay': 3 * TimeUnit.Day, 'instanceAge.older': Infinity }

type Age = keyof typeof AGES

/** The games by the time since they were last played. Groups without any are left out. */
export function groupByAge<Game extends Pick<Instance, 'lastAccessDate'>>(games: Game[], now: number): [Age, Game[]][] {
  const ages = Object.keys(AGES) as Age[]
  const getAge = ({ lastAccessDate }: Game) => ages.find((age) => now - lastAccessDate <= AGES[age])
  return ages.map((age): [Age, Game[]] => [age, games.filter((game) => getAge(game) === age)]).filter(([, group]) => group.length > 0)
}
