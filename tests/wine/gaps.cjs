// Runs before all else in every Node under Wine, and makes up for what Wine 8 does otherwise than Windows.
const children = process.getBuiltinModule('node:child_process')
const fs = process.getBuiltinModule('node:fs')
const net = process.getBuiltinModule('node:net')
const { dirname, resolve, sep } = process.getBuiltinModule('node:path')
const { promisify } = process.getBuiltinModule('node:util')

// Wine does not know the option of sockets that Node sets here, and every `fetch` would fail with "connect UNKNOWN".
net.Socket.prototype.setKeepAlive = function () {
  return this
}

// Windows lets only one listen on a named pipe. Wine lets a second one in.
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
  // Windows asks a game to end by closing its window, which a stand-in does not have. It takes its children along by itself.
  // And what Wine's taskkill ends by force has the exit code 0, where Windows and Node give 1.
  const end = ['node', '--eval', `process.kill(${args[args.indexOf('/PID') + 1]})`]
  return startPatiently(this, { ...options, file: process.execPath, args: end })
}

/** Now and then, Wine can start no program for a moment, and says "spawn UNKNOWN". A child that has failed so needs a new handle. */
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

// Wine's PowerShell does nothing. Without the list of drives, the first start has no folder for a user with an umlaut.
// No program gives this answer, as the launcher waits for it less long than a start takes on a busy machine.
const { execFile } = children
const drives = process.env.SECOND_DRIVE && JSON.stringify([{ Name: process.env.SECOND_DRIVE, Used: 1e9, Free: 1e11 }])
children.execFile = (...all) => execFile(...all)
children.execFile[promisify.custom] = (...all) =>
  drives && String(all[1]).includes('get-psdrive') ? Promise.resolve({ stdout: drives, stderr: '' }) : execFile[promisify.custom](...all)

// Windows renames no folder while one below it is open, as a watched one is. Who watches a file has its folder open.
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
