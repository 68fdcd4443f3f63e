import { createSocket } from 'node:dgram'

const probeWithinMs = 2000
const multicast = { address: '224.0.0.251', port: 5353 }

/** Asks the network which kinds of services there are. */
export function buildMdnsQuery(): Buffer {
  const questions = 1
  const header = Buffer.from([0, 0, 0, 0, 0, questions, 0, 0, 0, 0, 0, 0])
  const labels = ['_services', '_dns-sd', '_udp', 'local'].map((label) => Buffer.from(`\0${label}`))
  for (const label of labels) label[0] = label.length - 1
  const [pointer, internet] = [12, 1]
  return Buffer.concat([header, ...labels, Buffer.from([0, 0, pointer, 0, internet])])
}

/** Makes macOS ask for the local network before a show needs it. The answer itself doesn't matter. */
export function sendMdnsProbe({ address, port } = multicast): Promise<void> {
  return new Promise((resolve) => {
    const socket = createSocket('udp4')
    const finish = () => {
      clearTimeout(timer)
      try {
        socket.close()
      } catch {
        // It never opened, or was closed by its own error.
      }
      resolve()
    }
    const timer = setTimeout(finish, probeWithinMs)
    socket.on('error', finish)
    socket.send(buildMdnsQuery(), port, address, finish)
  })
}
