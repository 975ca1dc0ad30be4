import type { Resource } from '../resources/Resource.ts'

/** What is known of a mod's file without having it. */
export interface KnownModFile {
  sha1: string
  name: string
  /** The kind of folder that it belongs to. */
  domain: string
  forge?: { id: string; version: string }
  fabric?: { id: string; version: string }
  modrinth?: { id: string; version: string }
  curseforge?: { id: number; file: number }
}

/** Answers from a database of known mods, which the launcher's maker publishes. Fails when there is none. */
export interface ModMetadataServiceMethods {
  /** Finds the project of one market that is the same as a project of the other. */
  lookupMapping(projects: { curseforge: number[]; modrinth: string[] }): Promise<{
    curseforge: Record<number, string>
    modrinth: Record<string, number>
  }>
  getMetadataFromSha1s(hashes: string[]): Promise<KnownModFile[]>
  getMetadataFromSha1(hash: string): Promise<KnownModFile | undefined>
  lookupModrinthId(curseforgeId: number): Promise<string | undefined>
  lookupCurseforgeId(modrinthId: string): Promise<number | undefined>
  /** Adds to files what the markets call them, where that is not known yet. */
  decorateResources(resources: Resource[]): Promise<Resource[]>
}
