import type { MarketType } from './MarketType.ts'

export interface ModrinthFileChoice {
  versionId: string
  /** Which file of the version; its main one when left out. */
  filename?: string
  /** The address of the project's icon. */
  icon?: string
}

export interface CurseforgeFileChoice {
  fileId: number
  /** The address of the project's icon. */
  icon?: string
}

/** Files of one market, to be installed together. */
export type MarketFiles =
  | { market: MarketType.Modrinth; version: ModrinthFileChoice | ModrinthFileChoice[] }
  | { market: MarketType.CurseForge; file: CurseforgeFileChoice | CurseforgeFileChoice[] }

/** What pages ask of the services that own an instance's folders. */
export type InstallMarketOptions = MarketFiles & { instancePath: string }
