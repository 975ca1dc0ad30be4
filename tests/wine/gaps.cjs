// Every Node under Wine loads this script first. It corrects differences between Wine 8 and Windows.
const children = process.getBuiltinModule('node:child_process')
const fs = process.getBuiltinModule('node:fs')
const net = process.getBuiltinModule('node:net')
const { dirname, resolve, sep } = process.getBuiltinModule('node:path')
const { promisify } = process.getBuiltinModule('node:util')

// Wine does not support the socket option that Node sets here. Every `fetch` would fail with "connect UNKNOWN".
net.Socket.prototype.setKeepAlive = function () {
  return this
}

// Makes a second server on a named pipe fail, as on Windows. Wine allows several.
const { listen } = net.Server.prototype
net.Server.prototype.listen = function (address, ...rest) {
  if (typeof address !== 'string' || !address.startsWith('\\\\.\\pipe\\')) return listen.call(this, address, ...rest)
  const probe = net.connect(address, () => {
    probe.destroy()
    this.emit('error', Object.assign(new Error(`listen EADDRINUSE: address already in use ${address}`), { code: 'EADDRINUSE' }))
  })
  probe.on('error', () => listen.call(this, address, ...rest))
  return this
}

const { spawn } = children.ChildProcess.prototype
children.ChildProcess.prototype.spawn = function (options) {
  const { file, args } = options
  if (file !== 'taskkill') return startPatiently(this, options)
  // Ends a stand-in program by a signal. Windows' taskkill closes a game's window, which the stand-in does not have, and Wine's
  // would give the exit code 0, where Windows and Node give 1.
  const end = ['node', '--eval', `process.kill(${args[args.indexOf('/PID') + 1]})`]
  return startPatiently(this, { ...options, file: process.execPath, args: end })
}

/** Starts a program, with several tries: Wine sometimes cannot start programs for a moment, and fails with "spawn UNKNOWN". */
function startPatiently(child, options, triesLeft = 20) {
  const handle = child._handle
  try {
    return spawn.call(child, { ...options })
  } catch (error) {
    if (error.code !== 'UNKNOWN' || triesLeft === 0) throw error
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 200)
    child._handle = Object.assign(new handle.constructor(), handle)
    return startPatiently(child, options, triesLeft - 1)
  }
}

// Returns a list of drives to the launcher's setup, as Wine's PowerShell does nothing. Without it, the setup finds no folder for
// a user with an umlaut in the name. A real program might be too slow for the launcher's timeout.
const { execFile } = children
const drives = process.env.SECOND_DRIVE && JSON.stringify([{ Name: process.env.SECOND_DRIVE, Used: 1e9, Free: 1e11 }])
children.execFile = (...all) => execFile(...all)
children.execFile[promisify.custom] = (...all) =>
  drives && String(all[1]).includes('get-psdrive') ? Promise.resolve({ stdout: drives, stderr: '' }) : execFile[promisify.custom](...all)

// Makes renaming a folder fail if a subfolder is watched, as on Windows, where watching opens the folder. Watching a file opens its folder.
const watched = new Map()
const { watch } = fs
fs.watch = (path, ...rest) => {
  const watcher = watch(path, ...rest)
  watched.set(watcher, fs.statSync(path, { throwIfNoEntry: false })?.isFile() ? dirname(resolve(path)) : resolve(path))
  return watcher.on('close', () => watched.delete(watcher))
}
const { rename } = fs.promises
fs.promises.rename = async (from, to) => {
  if (![...watched.values()].some((folder) => folder.startsWith(resolve(from) + sep))) return rename(from, to)
  throw Object.assign(new Error(`EPERM: operation not permitted, rename '${from}' -> '${to}'`), { code: 'EPERM', errno: -4048, syscall: 'rename' })
}
