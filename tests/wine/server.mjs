// Wine's server, which is the kernel of a Windows: every look at a file goes through its one thread.
import { spawn, spawnSync } from 'node:child_process'
import { readFileSync, readdirSync } from 'node:fs'
import { FOLDER } from './places.mjs'

export function startServer(env) {
  // From its own folder, since LD_PRELOAD can take no path with blanks.
  const options = { cwd: FOLDER, env: { ...env, LD_PRELOAD: './freeLater.so' }, stdio: 'ignore' }
  // All wait for it, so it goes first where this user may ask for that.
  const server = spawn('setpriv', ['--pdeathsig', 'INT', 'nice', '-n', '-15', 'wineserver', '--foreground', '--persistent'], options)
  server.on('exit', (_code, signal) => {
    if (signal !== 'SIGABRT' && signal !== 'SIGSEGV') return
    console.error("Wine's server has crashed, which is no fault of the launcher. The run is ended.")
    // Its programs would wait for ever.
    process.kill(process.pid, 'SIGTERM')
  })
}

/** Ends a server with all its programs, and no other's. */
export function endServer(env) {
  for (const option of ['--kill', '--wait']) spawnSync('wineserver', [option], { env })
  // They outlive a server that has crashed.
  for (const pid of readdirSync('/proc').filter(Number)) {
    try {
      if (readFileSync(`/proc/${pid}/environ`, 'utf8').split('\0').includes(`WINEPREFIX=${env.WINEPREFIX}`)) process.kill(Number(pid), 'SIGKILL')
    } catch {
      // It has ended, or is another user's.
    }
  }
}
