/** A project's name in one language, and its ids on the markets. */
export interface ProjectMapping {
  name: string
  description: string
  /** Id of the project on Modrinth. Empty if it is not there. The same holds for `curseforgeId`. */
  modrinthId: string
  curseforgeId: number | string
}

/** Finds projects by their names in the user's language. Without its database, nothing is found. */
export interface ProjectMappingServiceMethods {
  /** Returns the projects whose name or description contains the keyword. */
  lookupByKeyword(keyword: string): Promise<ProjectMapping[]>
  lookupByModrinth(modrinthId: string): Promise<ProjectMapping | undefined>
  lookupByCurseforge(curseforgeId: number): Promise<ProjectMapping | undefined>
  lookupBatch(modrinthIds: string[], curseforgeIds: number[]): Promise<ProjectMapping[]>
}
