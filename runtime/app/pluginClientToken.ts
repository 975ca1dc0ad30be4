import { randomUUID } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { kClientToken, kIsNewClient } from '../core/registry/clientToken.ts'
import { replaceFile } from '../files/replaceFile.ts'

/** Provides the random id of this installation, which is created at the first start. */
export async function pluginClientToken(app: LauncherApp) {
  const file = join(app.appDataPath, 'client_session')
  const kept = await readFile(file, 'utf8').catch(() => '')
  const token = kept || randomUUID()
  app.registry.register(kClientToken, token).register(kIsNewClient, !kept)
  if (!kept) await replaceFile(file, token).catch(app.getLogger('ClientToken').error)
}
