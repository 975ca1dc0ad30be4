import { spawn } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { mkdtemp, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'

/** Names the virtual screen to the next start, which a move of the games or an update brings about. */
const OWN_SCREEN = 'TARQ_SCREEN'

/** How long the screen waits for the next launcher, in seconds. */
const PATIENCE = '10'

/** Gives the launcher a screen of its own where the machine has none, as over a remote shell. */
export async function provideScreen() {
  const { env } = process
  if (process.platform !== 'linux') return
  if (!env.DISPLAY && !env.WAYLAND_DISPLAY) {
    env.XAUTHORITY = await writeCookie()
    env.DISPLAY = env[OWN_SCREEN] = await startScreen(env.XAUTHORITY)
    const viewer = `x11vnc -display ${env.DISPLAY} -auth ${env.XAUTHORITY} -localhost -usepw`
    console.log(`There is no screen here, so the launcher runs on the virtual screen ${env.DISPLAY}. To see it: ${viewer}`)
  }
  if (env.DISPLAY && env.DISPLAY === env[OWN_SCREEN]) startWindowManager()
}

/** A screen without a cookie lets every user of the machine watch and type. Answers with the file, which only its owner reads. */
async function writeCookie(): Promise<string> {
  const file = join(await mkdtemp(join(tmpdir(), 'tarq-screen-')), 'cookie')
  // It holds for any address and any number, as the screen has none yet.
  const anyFamily = Buffer.from([0xff, 0xff])
  const fields = ['', '', 'MIT-MAGIC-COOKIE-1', randomBytes(16)].flatMap((field) => [Buffer.from([0, field.length]), Buffer.from(field)])
  await writeFile(file, [anyFamily, ...fields], { mode: 0o600 })
  return file
}

/** The screen ends by itself some time after its last window. Its cookie goes only then: the next start needs it too. */
async function startScreen(cookie: string): Promise<string> {
  const args = ['-displayfd', '1', '-screen', '0', '1280x800x24', '-nolisten', 'tcp', '-auth', cookie, '-terminate', PATIENCE]
  const server = spawn('sh', ['-c', 'Xvfb "$@"; rm -r "$0"', dirname(cookie), ...args], { detached: true, stdio: ['ignore', 'pipe', 'ignore'] })
  const failed = Promise.race([once(server, 'error'), once(server, 'exit')]).then(() => '')
  const name = await Promise.race([failed, readLine(server.stdout)])
  if (!name) {
    console.error('There is no screen to show the launcher on: DISPLAY and WAYLAND_DISPLAY are empty, and no Xvfb makes a virtual one.')
    process.exit(1)
  }
  server.stdout.destroy()
  server.unref()
  return `:${name}`
}

/** The whole line: a server whose reader leaves before its end dies. */
async function readLine(stream: NodeJS.ReadableStream): Promise<string> {
  let text = ''
  while (!text.includes('\n')) text += (await once(stream, 'data'))[0]
  return text.trim()
}

/**
 * Without one, windows can be neither moved nor maximised. It would keep the screen open, so it ends with this process,
 * however that ends: the shell then finds the end of its input.
 */
function startWindowManager() {
  // That of the launcher before may not have ended yet, and would keep this one from starting.
  const script = 'openbox --sm-disable --replace & read -r end; kill $!'
  const shell = spawn('sh', ['-c', script], { detached: true, stdio: ['pipe', 'ignore', 'ignore'] })
  shell.unref()
  ;(shell.stdin as unknown as { unref(): void }).unref()
}
