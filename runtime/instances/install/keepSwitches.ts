import { join } from 'node:path'
import type { InstalledFile, InstanceFile } from '#shared/instances/InstanceFile'
import { exists } from '../../files/presence.ts'
import { isSameProject } from './findProjects.ts'

// Players switch mods off and on. That only gives their files other names.

const DISABLED = '.disabled'
export const isOff = ({ path }: Pick<InstanceFile, 'path'>) => path.endsWith(DISABLED)
/** What a mod is called once it is switched. */
export const getSwitchedPath = (path: string) => (path.endsWith(DISABLED) ? path.slice(0, -DISABLED.length) : `${path}${DISABLED}`)
const isMod = ({ path }: InstanceFile) => path.startsWith('mods/')
/** What the modpack has there. */
export const getGiven = ({ original, ...file }: InstalledFile): InstanceFile => original ?? file

/** The file as it is called once the player has switched it. */
const switchFile = (file: InstalledFile): InstalledFile => ({
  ...file,
  path: getSwitchedPath(file.path),
  original: getGiven(file),
})

/** Whether the player has it the other way than the modpack had it. */
const isSwitched = (file: InstalledFile) => isMod(file) && isOff(file) !== isOff(getGiven(file))

/** Finds the installed files under the names that they have by now. */
export async function findSwitched(instancePath: string, installed: InstalledFile[]): Promise<InstalledFile[]> {
  const isThere = ({ path }: InstanceFile) => exists(join(instancePath, path))
  return Promise.all(
    installed.map(async (file) => {
      const switched = switchFile(file)
      return isMod(file) && !(await isThere(file)) && (await isThere(switched)) ? switched : file
    }),
  )
}

/** Has the next version of a modpack bring each mod as the player has the present one: on or off. */
export function keepSwitches(installed: InstalledFile[], files: InstanceFile[]): InstalledFile[] {
  const mods = installed.filter(isMod)
  if (!mods.some(isSwitched)) return files
  return files.map((file) => {
    const matches = [isSamePlace, isSameMod].map((isSame) => mods.filter((mod) => isSame(getGiven(mod), file)))
    const earlier = matches.find((found) => found.length > 0)
    return earlier?.every(isSwitched) ? switchFile(file) : file
  })
}

const isSamePlace = (one: InstanceFile, other: InstanceFile) => one.path === other.path

/** What no market tells apart counts by its name without the numbers of its version. */
const isSameMod = (one: InstanceFile, other: InstanceFile) => isSameProject(one, other) || getName(one) === getName(other)
const getName = ({ path }: InstanceFile) => path.replace(/[\d.]+/g, '')
