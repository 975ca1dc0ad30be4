// Runs before all else in every Node under Wine, and makes up for what Wine 8 does otherwise than Windows.
const children = process.getBuiltinModule('node:child_process')
const fs = process.getBuiltinModule('node:fs')
const net = process.getBuiltinModule('node:net')
const { dirname, resolve, sep } = process.getBuiltinModule('node:path')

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
  const runInstead = (code) => spawn.call(this, { ...options, file: process.execPath, args: [process.execPath, '--print', code] })
  // What Wine's taskkill ends by force has the exit code 0, and on Windows 1.
  if (file === 'taskkill' && args.includes('/F')) return runInstead(`process.kill(${args[args.indexOf('/PID') + 1]})`)
  // It also refuses "/T", which takes a program's children along. A stand-in does that by itself.
  if (file === 'taskkill') return spawn.call(this, { ...options, args: args.filter((word) => word !== '/T') })
  // Wine's PowerShell does nothing. Without the list of drives, the first start has no folder for a user with an umlaut.
  if (process.env.SECOND_DRIVE && file === 'powershell.exe' && args.at(-1).includes('get-psdrive')) {
    return runInstead('JSON.stringify([{ Name: process.env.SECOND_DRIVE, Used: 1e9, Free: 1e11 }])')
  }
  return spawn.call(this, options)
}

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
