import type { LaunchServiceEvents } from '#shared/services/LaunchService'
import type { LauncherAppController } from './LauncherAppController.ts'
import type { LaunchEvents } from './LaunchEvents.ts'

/** How much of each game's output is kept, in characters. The oldest goes first. */
const MAX_LENGTH = 4 * 1024 * 1024

type OutputEvent = 'minecraft-stdout' | 'minecraft-stderr' | 'minecraft-exit'

interface GameOutput {
  events: { event: OutputEvent; args: unknown[]; length: number }[]
  length: number
  hasEnded: boolean
}

/**
 * Keeps what games write. The window of the log needs a moment to open, and by then a game has said much, or has
 * already failed.
 */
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

  // What a game has written is kept beyond its end, but only until the next one starts.
  launchService.on('minecraft-start', ({ pid }) => {
    for (const [id, { hasEnded }] of games) if (hasEnded) games.delete(id)
    games.set(pid, { events: [], length: 0, hasEnded: false })
  })
  launchService.on('minecraft-exit', ({ pid }) => {
    const game = games.get(pid)
    if (game) game.hasEnded = true
  })

  // Sent as one push, which is in order with those of the events that follow: the window misses nothing and hears
  // nothing twice.
  controller.handle('follow-games', ({ sender }) => {
    const events = [...games.values()].flatMap((game) => game.events.map(({ event, args }) => ({ event, args })))
    sender.send('games-so-far', events)
  })
}
