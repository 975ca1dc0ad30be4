import { AUTHORITY_DEV, AUTHORITY_MICROSOFT, AUTHORITY_MOJANG } from '#shared/accounts/authorities'
import { tryParseUrl } from '#shared/util/tryParseUrl'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { LAUNCHER_NAME } from '../core/launcherName.ts'
import type { SecretStorage } from '../core/secrets/SecretStorage.ts'
import { kUserTokenStorage, type UserTokenStorage } from './keys.ts'

export function pluginUserTokenStorage(app: LauncherApp) {
  app.registry.register(kUserTokenStorage, createUserTokenStorage(app.secretStorage))
}

export function createUserTokenStorage(secrets: SecretStorage): UserTokenStorage {
  const tokens = new Map<string, string>()
  const storage: UserTokenStorage = {
    async get({ id, authority }) {
      const service = getServiceName(authority)
      const known = tokens.get(`${service}/${id}`)
      if (known) return known
      const token = await secrets.get(service, id)
      // Earlier versions stored something else than the access token for Microsoft accounts.
      if (!token || (authority === AUTHORITY_MICROSOFT && !isWebToken(token))) return undefined
      tokens.set(`${service}/${id}`, token)
      return token
    },
    async put({ id, authority }, token) {
      const service = getServiceName(authority)
      // The token is kept in memory first, so that it can be used even if the system stores no secrets.
      tokens.set(`${service}/${id}`, token)
      await secrets.put(service, id, token)
      // A later token of the account may have been stored before this one.
      const last = tokens.get(`${service}/${id}`)!
      if (last !== token) await secrets.put(service, id, last)
    },
    async replace(user, old, token) {
      if (tokens.get(`${getServiceName(user.authority)}/${user.id}`) === old) await storage.put(user, token)
    },
  }
  return storage
}

const BUILTIN_NAMES: Record<string, string> = {
  [AUTHORITY_DEV]: 'dev',
  [AUTHORITY_MICROSOFT]: 'microsoft',
  [AUTHORITY_MOJANG]: 'mojang',
}

const getServiceName = (authority: string) => `${LAUNCHER_NAME}/${BUILTIN_NAMES[authority] || tryParseUrl(authority)?.host || authority}`

const isWebToken = (token: string) => /^[\w-]+\.[\w-]+\.[\w-]+$/.test(token)
