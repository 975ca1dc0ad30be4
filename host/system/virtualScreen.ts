import { spawn } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { mkdtemp, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'

/** Environment variable that tells a restarted launcher, as after an update, the name of the virtual screen. */
const OWN_SCREEN = 'TARQ_SCREEN'

/** Time, in seconds, that the virtual screen stays open without a window, so that a restarted launcher can use it. */
const PATIENCE = '10'

/** Starts a virtual screen if the machine has none, as in a remote shell. */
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

/** Creates the screen's X11 cookie. Without one, every user of the machine could watch and type. Returns the path of the file. */
async function writeCookie(): Promise<string> {
  const file = join(await mkdtemp(join(tmpdir(), 'tarq-screen-')), 'cookie')
  // The cookie is valid for any host and display number, as the number is not known yet.
  const anyFamily = Buffer.from([0xff, 0xff])
  const fields = ['', '', 'MIT-MAGIC-COOKIE-1', randomBytes(16)].flatMap((field) => [Buffer.from([0, field.length]), Buffer.from(field)])
  await writeFile(file, [anyFamily, ...fields], { mode: 0o600 })
  return file
}

/** Starts a virtual screen that ends some time after its last window. Its cookie stays until then, for a restarted launcher. */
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

/** Reads the first line that Xvfb, the virtual screen, prints. Xvfb dies if its output is closed earlier. */
async function readLine(stream: NodeJS.ReadableStream): Promise<string> {
  let text = ''
  while (!text.includes('\n')) text += (await once(stream, 'data'))[0]
  return text.trim()
}

/**
 * Starts a window manager on the virtual screen. Without one, windows can be neither moved nor maximised. It would keep the screen
 * open, so it ends with the launcher, even after a crash: that closes the shell's input.
 */
function startWindowManager() {
  // `--replace`, because the window manager of the previous launcher may still be running.
  const script = 'openbox --sm-disable --replace & read -r end; kill $!'
  const shell = spawn('sh', ['-c', script], { detached: true, stdio: ['pipe', 'ignore', 'ignore'] })
  shell.unref()
  ;(shell.stdin as unknown as { unref(): void }).unref()
}
