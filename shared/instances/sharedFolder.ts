import type { OtherInstance } from '../services/InstanceIOService.ts'

/**
 * Lists the instances of another launcher that use the same game folder as the given one, including that one. When they are
 * imported, only the first gets what the folder has once, such as the worlds.
 */
export const listSharing = (games: readonly OtherInstance[], { gameDirectory }: OtherInstance): OtherInstance[] =>
  gameDirectory ? games.filter((game) => game.gameDirectory === gameDirectory) : []
