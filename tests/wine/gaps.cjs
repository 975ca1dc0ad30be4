// Runs before all else in every Node under Wine, and makes up for what Wine 8 does otherwise than Windows.
const children = process.getBuiltinModule('node:child_process')
const net = process.getBuiltinModule('node:net')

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

// Wine's taskkill refuses "/T", which takes a program's children along. A stand-in does that by itself.
const { spawn } = children.ChildProcess.prototype
children.ChildProcess.prototype.spawn = function (options) {
  if (/taskkill/.test(options.file)) options.args = options.args.filter((word) => word !== '/T')
  return spawn.call(this, options)
}
