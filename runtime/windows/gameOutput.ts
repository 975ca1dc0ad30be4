import type { LaunchServiceEvents } from '#shared/services/LaunchService'
import type { LauncherAppController } from './LauncherAppController.ts'
import type { LaunchEvents } from './LaunchEvents.ts'

/** Maximum length of the output that is kept for each game, in characters. The oldest output is dropped first. */
const MAX_LENGTH = 4 * 1024 * 1024

type OutputEvent = 'minecraft-stdout' | 'minecraft-stderr' | 'minecraft-exit'

interface GameOutput {
  events: { event: OutputEvent; args: unknown[]; length: number }[]
  length: number
  hasEnded: boolean
}

/** Keeps the output of games for the log window, which opens when a game has already printed a lot, or has failed. */
export function keepGameOutput(controller: LauncherAppController, launchService: LaunchEvents) {
  const games = new Map<number, GameOutput>()

  function keep<Name extends OutputEvent>(event: Name, getLength: (payload: LaunchServiceEvents[Name][0]) => number) {
    launchService.on(event, (...args) => {
      const game = games.get(args[0].pid)
      if (!game) return
      const length = getLength(args[0])
      game.events.push({ event, args, length })
      game.length += length
      while (game.length > MAX_LENGTH) game.length -= game.events.shift()!.length
    })
  }
  keep('minecraft-stdout', ({ stdout }) => stdout.length)
  keep('minecraft-stderr', ({ stderr }) => stderr.length)
  keep('minecraft-exit', () => 0)

  // The output of a game is kept after its end, until the next game starts.
  launchService.on('minecraft-start', ({ pid }) => {
    for (const [id, { hasEnded }] of games) if (hasEnded) games.delete(id)
    games.set(pid, { events: [], length: 0, hasEnded: false })
  })
  launchService.on('minecraft-exit', ({ pid }) => {
    const game = games.get(pid)
    if (game) game.hasEnded = true
  })

  // All output is sent in one message before any new events, so that the window neither misses an event nor gets one twice.
  controller.handle('follow-games', ({ sender }) => {
    const events = [...games.values()].flatMap((game) => game.events.map(({ event, args }) => ({ event, args })))
    sender.send('games-so-far', events)
  })
}
