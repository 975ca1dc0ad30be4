import { execFile } from 'node:child_process'
import { once } from 'node:events'
import { access, mkdir, readdir, writeFile } from 'node:fs/promises'
import { createServer, type AddressInfo } from 'node:net'
import { userInfo } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { startProcess } from '../driver/startProcess.ts'

const run = promisify(execFile)

/**
 * Started as root, OpenSSH's server requires the user "sshd" and the folder /run/sshd. This shell script makes both in a mount
 * namespace, so that this machine stays as it is, and then starts the server.
 */
const WITH_USER = `
  mount -t tmpfs none /run && mkdir /run/sshd &&
  { cat /etc/passwd; echo 'sshd:x:65534:65534::/run/sshd:/bin/false'; } > /run/passwd &&
  mount --bind /run/passwd /etc/passwd && exec "$0" "$@"`

/** A running SSH server for the current user, on a port of 127.0.0.1. */
interface Sshd {
  port: number
  username: string
  /** Path of the private key for signing in. */
  key: string
  stop(): void
}

/**
 * Starts OpenSSH's server. Fails if it is neither installed nor available for download.
 * @param folder folder for the server's keys and settings
 */
export async function startSshd(folder: string): Promise<Sshd> {
  await mkdir(folder, { recursive: true })
  const { program, libraries } = await findSshd(folder)
  const [hostKey, key] = [join(folder, 'host'), join(folder, 'user')]
  for (const file of [hostKey, key]) await run('ssh-keygen', ['-q', '-t', 'ed25519', '-N', '', '-f', file])
  const port = await findFreePort()
  const configuration = join(folder, 'sshd_config')
  const lines = [
    `ListenAddress 127.0.0.1:${port}`,
    `HostKey ${hostKey}`,
    `AuthorizedKeysFile ${key}.pub`,
    'StrictModes no',
    'PidFile none',
    'Subsystem sftp internal-sftp',
  ]
  await writeFile(configuration, `${lines.join('\n')}\n`)

  const command = [program, '-D', '-e', '-f', configuration]
  const [starter, ...args] = userInfo().uid === 0 ? ['unshare', '--mount', 'sh', '-c', WITH_USER, ...command] : command
  const server = startProcess(starter!, args, {
    stdio: ['ignore', 'ignore', 'pipe'],
    env: { ...process.env, LD_LIBRARY_PATH: libraries },
  })
  const [said] = await Promise.race([once(server.stderr!, 'data'), once(server, 'exit')])
  if (!String(said).includes('listening')) throw new Error(`sshd does not start: ${said}`)
  server.stderr!.resume()
  return { port, username: userInfo().username, key, stop: () => void server.kill() }
}

/** Finds the server, or unpacks its package. Installing that would start a server that is open to the network. */
async function findSshd(folder: string): Promise<{ program: string; libraries?: string }> {
  const installed = '/usr/sbin/sshd'
  if (
    await access(installed).then(
      () => true,
      () => false,
    )
  )
    return { program: installed }
  await run('apt-get', ['download', 'openssh-server', 'libwrap0'], { cwd: folder })
  for (const name of await readdir(folder)) if (name.endsWith('.deb')) await run('dpkg', ['-x', name, '.'], { cwd: folder })
  const libraries = (await readdir(join(folder, 'usr/lib'))).find((name) => name.includes('-linux-'))!
  return { program: join(folder, installed), libraries: join(folder, 'usr/lib', libraries) }
}

async function findFreePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  server.close()
  return port
}
