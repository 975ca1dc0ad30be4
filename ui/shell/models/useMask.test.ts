import { expect, test } from 'vitest'
import { maskAccountName, maskLoggedAddresses } from './useMask.ts'

test.each([
  ['alex@mail.example', 'al***@mail.example'],
  ['a@mail', 'a***@mail'],
  ['alex', 'alex'],
])('others see the account %s as %s', (name, masked) => {
  expect(maskAccountName(name)).toBe(masked)
})

test.each([
  ['Alex[/192.168.1.20:55555] logged in', 'Alex[***:55555] logged in'],
  ['Lost play.mail.example/10.1.2.3:25565', 'Lost ***:25565'],
  ['Alex[/[fd00::2]:41966] and /0:0:0:0:0:0:0:1', 'Alex[***]:41966] and ***'],
  ['Connecting to play.mail.example, 25565', 'Connecting to ***, 25565'],
  ...['At 12:00:00 with NeoForge 26.1.0.5 and create@6.0.1', 'net/neoforged/26.1.0.5/neoforge.jar', 'neoforge:26.1.0.5:universal'].map((text) => [text, text]),
])('others read %s in a log as %s', (text, masked) => {
  expect(maskLoggedAddresses(text)).toBe(masked)
})
