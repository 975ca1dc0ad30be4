import { CurseforgeV1Client } from '#shared/market/CurseforgeV1Client'
import { ModrinthV2Client } from '#shared/market/ModrinthV2Client'
import { FeedTheBeastClient } from './FeedTheBeastClient.ts'

// What the pages of a window ask the markets with. The launcher adds the keys on the way.

export const modrinthClient = new ModrinthV2Client()
export const curseforgeClient = new CurseforgeV1Client('')
export const ftbClient = new FeedTheBeastClient()
