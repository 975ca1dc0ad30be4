import { CurseforgeV1Client } from '#shared/market/CurseforgeV1Client'
import { ModrinthV2Client } from '#shared/market/ModrinthV2Client'
import { FeedTheBeastClient } from './FeedTheBeastClient.ts'

// Clients for the APIs of the markets, used by all pages. The main process adds the API keys to their requests.

export const modrinthClient = new ModrinthV2Client()
export const curseforgeClient = new CurseforgeV1Client('')
export const ftbClient = new FeedTheBeastClient()
