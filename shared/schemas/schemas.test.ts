import { expect, test } from 'vitest'
import { SafeJsonSerializer } from '#runtime/files/SafeJsonSerializer'
import { createTemplate } from '../instances/Instance.ts'
import { InstanceInstallLockSchema, InstanceLockSchema, InstanceSchema } from './instance.ts'
import { JavaSchema } from './java.ts'
import type { Schema } from './parts.ts'
import { SettingSchema } from './setting.ts'
import { UserSchema } from './user.ts'
import { YggdrasilSchema } from './yggdrasil.ts'

function read(schema: Schema, content: unknown, strict = false) {
  return new SafeJsonSerializer<any>(schema).deserialize(Buffer.from(JSON.stringify(content)), strict)
}

test('the settings of the first start', () => {
  const settings = read(SettingSchema, { unknown: 1, theme: 5 })
  expect(settings).toMatchObject({
    theme: 'dark',
    maxSockets: 64,
    maxAPISockets: 16,
    replaceNatives: 'legacy-only',
    globalHideLauncher: true,
    discordPresence: true,
    enableDedicatedGPUOptimization: true,
    globalResolution: {},
  })
  expect(settings).not.toHaveProperty('unknown')
})

test('an instance file with only a name gets everything that an instance needs', () => {
  const { path: _path, ...template } = JSON.parse(JSON.stringify(createTemplate()))
  expect(read(InstanceSchema, { name: 'A', path: '/a', server: { port: 1 } }, true)).toEqual({
    ...template,
    name: 'A',
    java: undefined,
    lastAccessDate: 0,
    creationDate: 0,
  })
})

const upstream = { type: 'curseforge-modpack', modId: 1, fileId: 2 }
const file = { path: 'mods/a.jar', hashes: { sha1: 'a' }, extra: true }

test.each([
  ['assignMemory', InstanceSchema, { assignMemory: 'auto' }, true],
  ['useLatest', InstanceSchema, { useLatest: true }, false],
  ['a complete lock', InstanceLockSchema, { upstream, files: [file], mtime: 1 }, true],
  ['a lock without files', InstanceLockSchema, { upstream, mtime: 1 }, false],
  ['an install that has no workspace', InstanceInstallLockSchema, { upstream, files: [], mtime: 1, finishedPath: [], backup: '' }, false],
])('%s', (_name, schema, content, isValid) => {
  if (!isValid) expect(() => read(schema, content, true)).toThrow('Deserialize json error')
  else expect(read(schema, content, true)).toMatchObject(content)
})

test('a record that lacks what it must have goes, the others stay', () => {
  const java = { path: '/java', version: '17.0.1', majorVersion: 17, valid: true, arch: 'x64' }
  expect(read(JavaSchema, { all: [{ path: '/old' }, java] })).toEqual({ all: [java] })

  const user = { id: 'u', username: 'a', invalidated: false, expiredAt: 1, profiles: {}, selectedProfile: '', homeAccountId: 'h' }
  const broken = { ...user, profiles: { p: { id: 'p', name: 'P' } } }
  const users = { 'x://a@dev': { id: 'a' }, 'x://b@dev': broken, 'x://c@dev': user }
  expect(read(UserSchema, { users })).toEqual({ users: { 'x://b@dev': user, 'x://c@dev': user } })
})

test('an authentication server gets the description that it did not give', () => {
  const ocidConfig = { issuer: 'https://id.example' }
  expect(read(YggdrasilSchema, { yggdrasilServices: [{ url: 'https://auth.example', ocidConfig, authlibInjector: {} }] })).toEqual({
    yggdrasilServices: [
      {
        url: 'https://auth.example',
        authlibInjector: {
          meta: {
            serverName: '',
            implementationName: '',
            implementationVersion: '',
            links: { homepage: '', register: '' },
            'feature.non_email_login': false,
          },
          skinDomains: [],
          signaturePublickey: '',
        },
      },
    ],
  })
})
