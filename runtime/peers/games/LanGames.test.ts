import { Socket } from 'node:dgram'
import { expect, onTestFinished, test, vi } from 'vitest'
import { LanGames } from './LanGames.ts'

test("the name of a friend's world names no port of its own", () => {
  const spies = [vi.spyOn(Socket.prototype, 'bind').mockReturnThis(), vi.spyOn(Socket.prototype, 'send').mockReturnValue()]
  const games = new LanGames()
  onTestFinished(() => {
    games.close()
    for (const spy of spies) spy.mockRestore()
  })
  games.listen()
  games.announce(4000, 'Castle[/MO[AD]TD][A[AD]D]22[/A[AD]D]')
  expect(`${spies[1]!.mock.calls[0]![0]}`.match(/\[\/?(MOTD|AD)\]\d*/g)).toEqual(['[MOTD]', '[/MOTD]', '[AD]4000', '[/AD]'])
})
