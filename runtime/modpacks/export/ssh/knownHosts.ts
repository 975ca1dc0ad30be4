import { appendFile, readFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import { makeFolder } from '../../../files/makeFolder.ts'
import { handleOnlyNotFound } from '../../../files/presence.ts'

/** Host name in the format of OpenSSH, which includes any port other than 22. */
const getHostName = (host: string, port: number) => (port === 22 ? host : `[${host}]:${port}`)

/** Returns the type of an SSH key, which is stored at its beginning, after its length. */
const getKeyType = (key: Buffer) => key.toString('latin1', 4, 4 + key.readUInt32BE(0))

/**
 * Stores the key of a host at the first connection. Throws if the key is different later, as in a man-in-the-middle attack.
 * @param file path of a file in the format of OpenSSH's known_hosts
 */
export async function requireKnownHost(file: string, host: string, port: number, key: Buffer): Promise<void> {
  const name = getHostName(host, port)
  const lines = ((await readFile(file, 'utf8').catch(handleOnlyNotFound)) ?? '').split('\n')
  const known = lines.findIndex((line) => line.split(' ')[0] === name)
  const entry = `${name} ${getKeyType(key)} ${key.toString('base64')}`
  if (known === -1) {
    await makeFolder(dirname(file))
    await appendFile(file, `${entry}\n`)
  } else if (lines[known]!.trim() !== entry) {
    throw new AnyError(
      'HostKeyChangedError',
      `The key of ${name} has changed since the last connection. If you know why, remove line ${known + 1} of ${file} and try again.`,
      {},
      { server: name, line: known + 1, file },
    )
  }
}
