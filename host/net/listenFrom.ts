import type { Server } from 'node:http'

/** A busy port leads to the next one. */
const portsToTry = 11

/** Listens for this machine alone. */
export async function listenFrom(firstPort: number, createServer: () => Server): Promise<Server> {
  for (let port = firstPort; ; port++) {
    const server = createServer()
    const failure = await new Promise<NodeJS.ErrnoException | null>((resolve) => {
      server.once('error', resolve)
      server.listen(port, '127.0.0.1', () => resolve(null))
    })
    if (!failure) return server
    const isTaken = failure.code === 'EADDRINUSE' || failure.code === 'EACCES'
    if (!isTaken || port + 1 >= firstPort + portsToTry) throw failure
  }
}
/** Also ends what is still connected. */
export const stopListening = (server: Server): Promise<void> =>
  new Promise<void>((resolve, reject) => {
    server.close((error) => (error ? reject(error) : resolve()))
    server.closeAllConnections()
  })
