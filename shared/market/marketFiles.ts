import type { InstanceFile } from '../instances/InstanceFile.ts'
import { modrinthDenyHost as curseforgeFileHosts } from '../modpacks/modrinthHosts.ts'
import { isHttpUrl } from '../util/isHttpUrl.ts'
import { type CurseforgeFile, HashAlgo } from './curseforge.ts'
import type { ModrinthVersion, ModrinthVersionFile } from './modrinth.ts'

/** The file to install from a version of a project on Modrinth. */
export function getModrinthPrimaryFile({ files }: Pick<ModrinthVersion, 'files'>): ModrinthVersionFile | undefined {
  const marked = files.filter(({ primary }) => primary)
  const candidates = marked.length ? marked : files
  // Some versions also have files with extras, which are not the mod or modpack itself.
  return candidates.find(({ filename }) => /\.(mrpack|jar)$/.test(filename)) ?? candidates[0]
}

/** Possible URLs of a CurseForge file whose download URL the API omits. */
export function guessCurseforgeFileUrl(id: number, fileName: string): string[] {
  const [first, rest] = [`${id}`.slice(0, 4), `${id}`.slice(4)]
  // In the URL, the end of the file's id is a folder, usually without leading zeros.
  const folders = new Set([`${Number(rest)}`, rest])
  return [...folders].flatMap((folder) => curseforgeFileHosts.map((host) => `https://${host}/files/${first}/${folder}/${encodeURIComponent(fileName)}`))
}

/**
 * Converts a file from Modrinth to an entry in an instance's list of files.
 * @param folder folder within the instance; empty for its root
 */
export function getModrinthInstanceFile(version: ModrinthVersion, { filename, hashes, url, size }: ModrinthVersionFile, folder: string): InstanceFile {
  return {
    path: joinFolder(folder, filename),
    hashes,
    downloads: [url].filter(isHttpUrl),
    size,
    modrinth: { projectId: version.project_id, versionId: version.id },
  }
}

export function getCurseforgeInstanceFile(file: CurseforgeFile, folder: string): InstanceFile {
  const names = { [HashAlgo.Sha1]: 'sha1', [HashAlgo.Md5]: 'md5' }
  return {
    path: joinFolder(folder, file.fileName),
    hashes: Object.fromEntries(file.hashes.filter(({ algo }) => names[algo]).map(({ algo, value }) => [names[algo], value])),
    downloads: file.downloadUrl ? [file.downloadUrl].filter(isHttpUrl) : guessCurseforgeFileUrl(file.id, file.fileName),
    size: file.fileLength,
    curseforge: { projectId: file.modId, fileId: file.id },
  }
}

const joinFolder = (folder: string, name: string) => (folder ? `${folder}/${name}` : name)
