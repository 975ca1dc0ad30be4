import { expect, test, vi } from 'vitest'
import { FriendPorts } from './FriendPorts.ts'

test("a friend's port never takes the one on which the player's own server starts", async () => {
  const onOpen = vi.fn<(port: number) => void>()
  const ports = new FriendPorts({ connect: () => {}, onOpen })
  ports.setForwarded([[25565, 0]], 'Alice')
  await vi.waitFor(() => expect(onOpen).toHaveBeenCalled())
  expect(onOpen).not.toHaveBeenCalledWith(25565, undefined)
  ports.closeAll()
})
