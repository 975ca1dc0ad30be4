import { join } from 'node:path'
import type { InstalledFile, InstanceFile } from '#shared/instances/InstanceFile'
import { getDomainedPath } from '../../resources/files.ts'
import type { ResourceManager } from '../../resources/ResourceManager.ts'
import { isContentFile } from '../content/isContentFile.ts'

/** Adds the ids of market projects to files of an instance, if the index knows them. The lists of modpacks often lack them. */
export async function findProjects(instancePath: string, files: InstalledFile[], resources: ResourceManager): Promise<InstalledFile[]> {
  const getName = ({ path }: InstanceFile) => getDomainedPath(join(instancePath, path), resources.context.root)
  const content = files.filter(({ path }) => isContentFile(path))
  const snapshots = new Map((await resources.getSnapshotsByDomainedPath(content.map(getName))).map((each) => [each.domainedPath, each.sha1]))
  const hashes = new Map(content.map((file) => [file, file.hashes.sha1 ?? snapshots.get(getName(file)) ?? '']))
  const known = new Map((await resources.getMetadataByHashes([...hashes.values()])).map((metadata) => [metadata.sha1, metadata]))
  return files.map((file) => withProject(file, known.get(hashes.get(file) ?? '')))
}

export const withProject = (file: InstalledFile, known?: Pick<InstanceFile, 'modrinth' | 'curseforge'>): InstalledFile => ({
  ...file,
  modrinth: file.modrinth ?? known?.modrinth,
  curseforge: file.curseforge ?? known?.curseforge,
})
