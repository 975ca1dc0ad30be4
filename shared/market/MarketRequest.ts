import type { MarketType } from './MarketType.ts'

/** A version of a project on Modrinth. */
export interface ModrinthRequest {
  versionId: string
  /** Name of one file of the version. Absent: its primary file. */
  filename?: string
  /** URL of the project's icon. */
  icon?: string
}

/** A file on CurseForge. */
export interface CurseforgeRequest {
  fileId: number
  /** URL of the project's icon. */
  icon?: string
}

/** Files that the user chose in one of the markets. */
export type MarketRequest =
  | { market: MarketType.Modrinth; version: ModrinthRequest | ModrinthRequest[] }
  | { market: MarketType.CurseForge; file: CurseforgeRequest | CurseforgeRequest[] }
