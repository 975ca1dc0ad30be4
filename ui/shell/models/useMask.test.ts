import { expect, test } from 'vitest'
import { maskSecrets } from './useMask.ts'

test.each([
  ['alex@mail.example', 'al***@mail.example'],
  ['a@mail', 'a***@mail'],
  ['alex', 'alex'],
  ['Sign in as alex@mail.example', 'Sign in as al***@mail.example'],
  ['#@!@# Game crashed! At 12:00:00 with 1.20.1', '#@!@# Game crashed! At 12:00:00 with 1.20.1'],
  ['Alex[/192.168.1.20:55555] logged in', 'Alex[/***:55555] logged in'],
  ['Lost play.mail.example/10.1.2.3:25565', 'Lost ***:25565'],
  ['[/fd00::2]:41966 and [/0:0:0:0:0:0:0:1%0]:80', '[/***]:41966 and [/***%0]:80'],
  ['Connecting to play.mail.example, 25565', 'Connecting to ***, 25565'],
])('others see %s as %s', (text, masked) => {
  expect(maskSecrets(text)).toBe(masked)
})
