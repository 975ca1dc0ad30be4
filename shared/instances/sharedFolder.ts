import type { OtherInstance } from '../services/InstanceIOService.ts'

/**
 * The instances that share this one's game folder, itself included. The first one gets what only one can have, such as the
 * worlds.
 */
export const listSharing = (games: readonly OtherInstance[], { gameDirectory }: OtherInstance): OtherInstance[] =>
  gameDirectory ? games.filter((game) => game.gameDirectory === gameDirectory) : []
