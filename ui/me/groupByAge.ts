import type { Instance } from '#shared/instances/Instance'
import { TimeUnit } from '../shell/util/dates.ts'

/** Maximum time since an instance was last played, in ms, by the key of the group's title. */
const AGES = { 'instanceAge.today': TimeUnit.Day, 'instanceAge.threeDay': 3 * TimeUnit.Day, 'instanceAge.older': Infinity }

type Age = keyof typeof AGES

/** Groups instances by the time since they were last played. Empty groups are left out. */
export function groupByAge<Game extends Pick<Instance, 'lastAccessDate'>>(games: Game[], now: number): [Age, Game[]][] {
  const ages = Object.keys(AGES) as Age[]
  const getAge = ({ lastAccessDate }: Game) => ages.find((age) => now - lastAccessDate <= AGES[age])
  return ages.map((age): [Age, Game[]] => [age, games.filter((game) => getAge(game) === age)]).filter(([, group]) => group.length > 0)
}
