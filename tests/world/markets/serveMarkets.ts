/*
 * Sets up both markets for a test in one World. They read the same Catalogue, so a change to its
 * stock reaches both, and the caller gets it back together with Modrinth's account and rate limit.
 */
import type { World } from '../World.ts'
import { Catalogue, type ShopProject } from './catalogue.ts'
import { CURSEFORGE_KEY, serveCurseforge } from './curseforge.ts'
import { MODRINTH_CLIENT, serveModrinth } from './modrinth.ts'

/** Environment variables with keys that the stand-ins for both markets accept. */
export const MARKET_KEYS = {
  CURSEFORGE_API_KEY: CURSEFORGE_KEY,
  MODRINTH_CLIENT_ID: MODRINTH_CLIENT.id,
  MODRINTH_CLIENT_SECRET: MODRINTH_CLIENT.secret,
}

export function serveMarkets(world: World, projects: ShopProject[] = []) {
  const catalogue = new Catalogue(world).add(...projects)
  serveCurseforge(world, catalogue)
  return { catalogue, modrinth: serveModrinth(world, catalogue) }
}
