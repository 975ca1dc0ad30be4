import { expect, test } from 'vitest'
import { createUserTokenStorage } from './pluginUserTokenStorage.ts'

function createSecrets() {
  const entries = new Map<string, string>()
  return {
    entries,
    get: async (service: string, account: string) => entries.get(`${service} ${account}`),
    put: async (service: string, account: string, value: string) => void entries.set(`${service} ${account}`, value),
  }
}

test.each([
  ['x://dev', 'tarq/dev'],
  ['x://mojang', 'tarq/mojang'],
  ['https://auth.example:8443/api/yggdrasil', 'tarq/auth.example:8443'],
  ['some server', 'tarq/some server'],
])('the token of an account of %s is kept under %s, and there at the next start', async (authority, service) => {
  const secrets = createSecrets()
  const user = { id: 'alex', authority }
  const storage = createUserTokenStorage(secrets)
  await storage.put(user, 'token')
  expect([...secrets.entries]).toEqual([[`${service} alex`, 'token']])
  expect(await createUserTokenStorage(secrets).get(user)).toBe('token')
  expect(await storage.get({ ...user, authority: 'x://microsoft' })).toBeUndefined()
  await storage.put(user, '')
  expect(await storage.get(user)).toBeUndefined()
})

test('a Microsoft account has a web token or none', async () => {
  const secrets = createSecrets()
  const user = { id: 'alex', authority: 'x://microsoft' }
  await secrets.put('tarq/microsoft', 'alex', 'opaque')
  const storage = createUserTokenStorage(secrets)
  expect(await storage.get(user)).toBeUndefined()
  await secrets.put('tarq/microsoft', 'alex', 'a-1.b_2.c3')
  expect(await storage.get(user)).toBe('a-1.b_2.c3')
})
