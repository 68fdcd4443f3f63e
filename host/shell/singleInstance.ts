import { createHash, randomBytes } from 'node:crypto'
import { link, mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { createConnection, createServer, type Server } from 'node:net'
import { join } from 'node:path'

export interface Launch {
  argv: string[]
  cwd: string
}
/** Held by the one running program of a user-data folder. */
export interface Instance {
  /** A launch that is answered with false starts a program of its own once this one has ended. */
  onLaunch(receive: (launch: Launch) => boolean): void
  release(): Promise<void>
}

/** On Linux the name has no file that could be left behind by a killed program. */
export function addressFor(folder: string): string {
  const name = `hesk-editor-${createHash('sha256').update(folder).digest('hex').slice(0, 24)}`
  if (process.platform === 'linux') return `\0${name}`
  return process.platform === 'win32' ? `\\\\.\\pipe\\${name}` : join(folder, 'instance')
}

/** Other users of the machine can reach the socket too, but not read this file. */
async function readKey(folder: string): Promise<string> {
  const path = join(folder, 'instance.key')
  const draft = `${path}.${randomBytes(6).toString('hex')}`
  const known = await readFile(path, 'utf8').catch(() => '')
  if (known) return known
  await writeFile(draft, randomBytes(24).toString('hex'), { mode: 0o600 })
  // Two first starts at once: the one whose link comes first decides for both.
  await link(draft, path).catch(() => {})
  await rm(draft, { force: true })
  return readFile(path, 'utf8')
}

/** Another program that is just ending saves first, and may wait for a slow drive. */
const waitForOtherMs = 20_000
const answerWithinMs = 5000
/** Every user of the machine can write to the socket: nobody may fill the memory of a running show through it. */
const mostLaunchCharacters = 1024 * 1024
const mostConnections = 32

const listen = (server: Server, address: string) =>
  new Promise<boolean>((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) =>
      error.code === 'EADDRINUSE' ? resolve(false) : reject(error),
    )
    server.listen(address, () => resolve(true))
  })

const handOver = (address: string, key: string, launch: Launch) =>
  new Promise<'taken' | 'not now' | 'nobody there'>((resolve) => {
    const socket = createConnection(address)
    let reply = ''
    socket.setEncoding('utf8').on('data', (text: string) => (reply += text))
    socket.once('error', ({ code }: NodeJS.ErrnoException) =>
      resolve(code === 'ECONNREFUSED' ? 'nobody there' : 'not now'),
    )
    socket.setTimeout(answerWithinMs, () => socket.destroy())
    socket.once('close', () => resolve(reply === 'taken' ? reply : 'not now'))
    socket.end(JSON.stringify({ key, ...launch }))
  })

/** Null when the program already runs: the launch was handed over, and this process has nothing left to do. */
export async function takeInstance(userDataFolder: string, launch: Launch): Promise<Instance | null> {
  await mkdir(userDataFolder, { recursive: true })
  const key = await readKey(userDataFolder)
  const address = addressFor(userDataFolder)
  const parked: Launch[] = []
  let receive = (other: Launch): boolean => parked.push(other) > 0

  const server = createServer({ allowHalfOpen: true }, (socket) => {
    let text = ''
    socket.on('error', () => socket.destroy())
    const limit = setTimeout(() => socket.destroy(), answerWithinMs).unref()
    socket.once('close', () => clearTimeout(limit))
    socket.setEncoding('utf8').on('data', (part: string) => {
      text += part
      if (text.length > mostLaunchCharacters) socket.destroy()
    })
    socket.on('end', () => {
      try {
        const { key: given, argv, cwd } = JSON.parse(text) as Launch & { key: string }
        if (given === key && receive({ argv, cwd })) socket.end('taken')
        else socket.destroy()
      } catch {
        socket.destroy()
      }
    })
  })
  server.maxConnections = mostConnections
  const giveUpAt = Date.now() + waitForOtherMs
  while (!(await listen(server, address))) {
    const answer = await handOver(address, key, launch)
    if (answer === 'taken') return null
    if (Date.now() > giveUpAt) throw new Error('Hesk Editor is already running but does not answer.')
    // One that was killed left its socket file. One that is just ending, or too busy to answer, still lives behind it.
    if (answer === 'nobody there' && process.platform === 'darwin') await rm(address, { force: true })
    await new Promise((resolve) => setTimeout(resolve, 100))
  }
  return {
    onLaunch(listener) {
      receive = listener
      for (const other of parked.splice(0)) listener(other)
    },
    release: () => new Promise((resolve) => server.close(() => resolve())),
  }
}
