import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { JavaRecord } from '#shared/java/JavaRecord'
import type { CachedFTBModpackVersion } from '#shared/market/ftb'
import { guessCurseforgeFileUrl } from '#shared/market/marketFiles'
import type { ModpackInstanceConfig } from '#shared/modpacks/instanceConfigs'
import { isHttpUrl } from '#shared/util/isHttpUrl'

/** Returns the properties and the files of an instance for a version of an FTB modpack. */
export function getFTBInstanceConfig(version: CachedFTBModpackVersion, javas: readonly JavaRecord[]): [ModpackInstanceConfig, InstanceFile[]] {
  const getTarget = (name: string) => version.targets.find((target) => target.name === name)?.version ?? ''
  const config: ModpackInstanceConfig = {
    name: `${version.projectName}-${version.name}`,
    modpackVersion: version.name,
    author: version.authors[0]?.name,
    icon: version.iconUrl,
    java: findNearestJava(getTarget('java'), javas)?.path ?? '',
    runtime: {
      minecraft: getTarget('minecraft'),
      forge: getTarget('forge'),
      fabricLoader: getTarget('fabric'),
      quiltLoader: getTarget('quilt'),
      neoForged: getTarget('neoforge'),
      optifine: '',
      liteloader: '',
      yarn: '',
    },
    upstream: { type: 'ftb-modpack', id: version.parent, versionId: version.id },
  }
  return [config, version.files.map(getFile)]
}

function getFile({ path, name, sha1, size, url, curseforge }: CachedFTBModpackVersion['files'][number]): InstanceFile {
  // For a file from CurseForge, FTB has no URL, but its name and id, from which the URL can be derived.
  const downloads = url ? [url].filter(isHttpUrl) : curseforge ? guessCurseforgeFileUrl(curseforge.file, name) : undefined
  return {
    path: path.replace('./', '') + name.replace(/^\//, ''),
    hashes: { sha1 },
    size,
    ...(curseforge && { curseforge: { projectId: curseforge.project, fileId: curseforge.file } }),
    ...(downloads && { downloads }),
  }
}

/** The major version of "1.8.0_312" is 8 and its patch 312. Those of "17.0.8" are 17 and 8. */
function parseVersion(text: string): { major: number; patch: number } | undefined {
  const match = /(\d+)\.(\d+)\.(\d+)(?:_(\d+))?/.exec(text)
  if (!match) return undefined
  const [first, second, third, last = 0] = match.slice(1).map((part) => Number(part ?? 0))
  return first === 1 ? { major: second!, patch: last } : { major: first!, patch: third! }
}

function findNearestJava(target: string, javas: readonly JavaRecord[]): JavaRecord | undefined {
  const wanted = parseVersion(target)
  // A 32-bit Java cannot use enough memory for a modpack, so it is no choice.
  const fitting = javas.filter(({ majorVersion, arch }) => majorVersion === wanted?.major && arch !== 'x86')
  if (!wanted?.patch) return fitting[0]
  const getDistance = ({ version }: JavaRecord) => Math.abs((parseVersion(version)?.patch || Infinity) - wanted.patch)
  return fitting.reduce<JavaRecord | undefined>((best, java) => (best && getDistance(best) <= getDistance(java) ? best : java), undefined)
}
