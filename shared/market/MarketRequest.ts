import type { MarketType } from './MarketType.ts'

/** A version of a project on Modrinth. */
export interface ModrinthRequest {
  versionId: string
  /** Which of the version's files; its main one when this is left out. */
  filename?: string
  /** The address of the project's icon. */
  icon?: string
}

/** A file on CurseForge. */
export interface CurseforgeRequest {
  fileId: number
  /** The address of the project's icon. */
  icon?: string
}

/** What a user picked in one of the markets. */
export type MarketRequest =
  | { market: MarketType.Modrinth; version: ModrinthRequest | ModrinthRequest[] }
  | { market: MarketType.CurseForge; file: CurseforgeRequest | CurseforgeRequest[] }
