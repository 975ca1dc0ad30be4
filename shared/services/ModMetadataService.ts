import type { Resource } from '../resources/Resource.ts'

/** Metadata of a mod's file from the database, available without the file itself. */
export interface KnownModFile {
  sha1: string
  name: string
  /** Name of the instance's subfolder in which such files belong. */
  domain: string
  forge?: { id: string; version: string }
  fabric?: { id: string; version: string }
  modrinth?: { id: string; version: string }
  curseforge?: { id: number; file: number }
}

/** Reads a database of known mods, which the launcher's maker publishes. All methods fail if it is not available. */
export interface ModMetadataServiceMethods {
  /** Finds the projects of one market on the other, by their ids. */
  lookupMapping(projects: { curseforge: number[]; modrinth: string[] }): Promise<{
    curseforge: Record<number, string>
    modrinth: Record<string, number>
  }>
  getMetadataFromSha1s(hashes: string[]): Promise<KnownModFile[]>
  getMetadataFromSha1(hash: string): Promise<KnownModFile | undefined>
  lookupModrinthId(curseforgeId: number): Promise<string | undefined>
  lookupCurseforgeId(modrinthId: string): Promise<number | undefined>
  /** Adds the markets' project ids to resources that lack them. */
  decorateResources(resources: Resource[]): Promise<Resource[]>
}
