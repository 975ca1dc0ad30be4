// Starts and ends Wine's server, which acts as the kernel. It is single-threaded, and handles every access to a file.
import { spawn, spawnSync } from 'node:child_process'
import { readFileSync, readdirSync } from 'node:fs'
import { FOLDER } from './places.mjs'

export function startServer(env) {
  // The server is started in the folder of its library, as paths in LD_PRELOAD must not contain spaces.
  const options = { cwd: FOLDER, env: { ...env, LD_PRELOAD: './freeLater.so' }, stdio: 'ignore' }
  // The server runs with high priority if the user has the permission, as all other processes wait for it.
  const server = spawn('setpriv', ['--pdeathsig', 'INT', 'nice', '-n', '-15', 'wineserver', '--foreground', '--persistent'], options)
  server.on('exit', (_code, signal) => {
    if (signal !== 'SIGABRT' && signal !== 'SIGSEGV') return
    console.error("Wine's server has crashed, which is no fault of the launcher. The run is ended.")
    // The test run ends if the server has crashed, as Wine's processes would wait for it forever.
    process.kill(process.pid, 'SIGTERM')
  })
}

/** Ends the Wine server of this prefix with all its processes. Other servers keep running. */
export function endServer(env) {
  for (const option of ['--kill', '--wait']) spawnSync('wineserver', [option], { env })
  // Wine's processes survive if their server has crashed, so they are ended one by one.
  for (const pid of readdirSync('/proc').filter(Number)) {
    try {
      if (readFileSync(`/proc/${pid}/environ`, 'utf8').split('\0').includes(`WINEPREFIX=${env.WINEPREFIX}`)) process.kill(Number(pid), 'SIGKILL')
    } catch {
      // The process has ended, or belongs to another user.
    }
  }
}
