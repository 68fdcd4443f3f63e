// Loaded into every Node process of a test: what lies beyond this machine is not found, as without a network.
const { Socket } = require('node:net')

const isHere = (host) => !host || /^(localhost|.*\.localhost|127(\.\d+){3}|0\.0\.0\.0|::1?)$/.test(host)

const connect = Reflect.get(Socket.prototype, 'connect')
Socket.prototype.connect = function (...given) {
  const [first, second] = given.flat()
  const host = typeof first === 'object' ? first.host : typeof second === 'string' ? second : undefined
  if (isHere(host)) return connect.apply(this, given)
  const error = Object.assign(new Error(`getaddrinfo ENOTFOUND ${host}`), { code: 'ENOTFOUND', hostname: host })
  // What is written meanwhile waits, as it does for a real attempt.
  this.connecting = true
  setImmediate(() => this.destroy(error))
  return this
}
