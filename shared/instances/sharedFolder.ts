import type { OtherInstance } from '../services/InstanceIOService.ts'

/** The games among these that have their folder together with this one, itself included. The first gets what can only be there once. */
export const listSharing = (games: readonly OtherInstance[], { gameDirectory }: OtherInstance): OtherInstance[] =>
  gameDirectory ? games.filter((game) => game.gameDirectory === gameDirectory) : []
