import { once } from 'node:events'
import type { Home } from './Home.ts'
import { startProcess } from './startProcess.ts'

/**
 * Gives the user of a home folder a keyring, as desktops have one, so that the launcher can keep secrets from one start to
 * the next. It ends with the home folder.
 * @param isLocked whether it stays locked, as after a login without a password. Nobody is there to be asked for it.
 * @returns what programs need in their environment to find it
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
