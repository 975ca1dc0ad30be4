import { stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import type { GameExit, GameProcess } from '#shared/services/LaunchService'
import { Inject } from '../../core/registry/Inject.ts'
import { findRealPath } from '../../files/findRealPath.ts'
import { LaunchService } from '../../game/launch/LaunchService.ts'
import { SaveFolder, SESSION_LOCK } from './SaveFolder.ts'
import { getServerWorld } from './serverWorld.ts'

export class PlayedWorlds {
  /** End of the last server of each world, in ms since 1970. A lock from before that is no sign of a running game. */
  readonly #servedUntil = new Map<string, number>()

  constructor(@Inject(LaunchService) private readonly launch: LaunchService) {
    launch.on('minecraft-exit', async ({ side, gameDirectory }: GameExit) => {
      const endTime = Date.now()
      if (side === 'server') this.#servedUntil.set(await findRealPath(getServerWorld(gameDirectory)), endTime)
    })
  }

  /** Rejects if one of these worlds is being played: after a move, the game would go on writing to the old path. */
  async assertNotPlayed(saves: string[]) {
    const games = await this.launch.getGameProcesses()
    for (const save of saves) {
      const lock = await stat(join(save, SESSION_LOCK)).catch(() => undefined)
      const world = await findRealPath(save)
      if (!lock || lock.mtimeMs < (this.#servedUntil.get(world) ?? 0)) continue
      const since = games.filter(({ startTime }) => lock.mtimeMs >= startTime)
      const played = await Promise.all(since.map(listWorlds))
      if (!played.flat().includes(world)) continue
      throw new AnyError('SaveInUseError', `The world "${basename(save)}" is being played. End the game first.`)
    }
  }
}

/** Real paths of the worlds that a game or a server can play, as several instances may have links to the same one. */
async function listWorlds({ side, options: { gameDirectory } }: GameProcess): Promise<string[]> {
  const worlds = side === 'server' ? [getServerWorld(gameDirectory)] : await new SaveFolder(join(gameDirectory, 'saves')).list()
  return Promise.all(worlds.map(findRealPath))
}
