/*
 * Checks each address in strict and then lax mode: only the lax one admits unlisted hosts, while
 * CurseForge's hosts and FTP fail both.
 */
import { expect, test } from 'vitest'
import { isAllowInModrinthModpack } from './modrinthHosts.ts'

test.each([
  ['https://cdn.modrinth.com/data/a.jar', true, true],
  ['https://files.example/a.jar', false, true],
  ['https://edge.forgecdn.net/files/a.jar', false, false],
  ['ftp://github.com/a.jar', false, false],
])('%s', (address, strict, lax) => {
  expect([isAllowInModrinthModpack(address), isAllowInModrinthModpack(address, false)]).toEqual([strict, lax])
})
