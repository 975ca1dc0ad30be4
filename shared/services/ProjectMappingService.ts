/** What a project is called in one language, and what it is on each market. */
export interface ProjectMapping {
  name: string
  description: string
  /** Empty when Modrinth does not have the project, like the next one for CurseForge. */
  modrinthId: string
  curseforgeId: number | string
}

/** Knows projects of the markets by their names in the user's language. Without its database it finds nothing. */
export interface ProjectMappingServiceMethods {
  /** The projects with this text in their names or descriptions. */
  lookupByKeyword(keyword: string): Promise<ProjectMapping[]>
  lookupByModrinth(modrinthId: string): Promise<ProjectMapping | undefined>
  lookupByCurseforge(curseforgeId: number): Promise<ProjectMapping | undefined>
  lookupBatch(modrinthIds: string[], curseforgeIds: number[]): Promise<ProjectMapping[]>
}
