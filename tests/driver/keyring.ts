import { once } from 'node:events'
import type { Home } from './Home.ts'
import { startProcess } from './startProcess.ts'

/**
 * Starts a keyring in which the launcher can store secrets. It ends when the home folder is removed.
 * @param isLocked whether the keyring stays locked, as after a login without a password
 * @returns environment variables with which programs find the keyring
 */
export async function startKeyring(home: Home, isLocked = false): Promise<{ DBUS_SESSION_BUS_ADDRESS: string }> {
  const env = { PATH: process.env.PATH, HOME: home.folder }
  const bus = startProcess('dbus-daemon', ['--session', '--nofork', '--print-address'], { env, stdio: ['ignore', 'pipe', 'ignore'] })
  const [address] = await once(bus.stdout!, 'data')
  const found = { DBUS_SESSION_BUS_ADDRESS: String(address).trim() }
  const options = ['--foreground', '--components=secrets', ...(isLocked ? [] : ['--unlock'])]
  const keyring = startProcess('gnome-keyring-daemon', options, { env: { ...env, ...found }, stdio: ['pipe', 'pipe', 'ignore'] })
  keyring.stdin!.end('password')
  await once(keyring.stdout!, 'data')
  return found
}
