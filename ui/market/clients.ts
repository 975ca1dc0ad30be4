import { CurseforgeV1Client } from '#shared/market/CurseforgeV1Client'
import { ModrinthV2Client } from '#shared/market/ModrinthV2Client'
import { FeedTheBeastClient } from './FeedTheBeastClient.ts'

// Market clients for the pages of a window. The launcher adds the API keys to their requests.

export const modrinthClient = new ModrinthV2Client()
export const curseforgeClient = new CurseforgeV1Client('')
export const ftbClient = new FeedTheBeastClient()
