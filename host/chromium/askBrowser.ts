import { readlink } from 'node:fs/promises'
import { connect } from 'node:net'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'

/** Socket, on Linux, on which a running browser gets the arguments of further starts. */
const SOCKET = 'SingletonSocket'

/**
 * Sends these arguments to a running browser, as a further start would, but saves the 250 ms that such a start takes. Resolves
 * with false on other systems than Linux, or if the browser runs in a sandbox.
 */
export async function askBrowser(profile: string, args: string[]): Promise<boolean> {
  try {
    const socket = connect(await readlink(join(profile, SOCKET)))
    socket.end(['START', process.cwd(), 'browser', ...args].join('\0'))
    return (await text(socket)) === 'ACK'
  } catch {
    return false
  }
}
