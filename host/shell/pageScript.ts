/**
 * Runs inside every own page before its first script. It is sent as text: it must stand on its own
 * and may use nothing from outside itself.
 */
function preparePage(own: string): void {
  const global = globalThis as unknown as {
    heskHost?: (message: string) => void
    host?: unknown
  }
  const tellHost = global.heskHost
  delete global.heskHost
  if (!tellHost) return

  const Socket = WebSocket
  const randomValues = crypto.getRandomValues.bind(crypto)
  const makeWord = () =>
    Array.from(randomValues(new Uint8Array(16)), (byte) => byte.toString(16).padStart(2, '0')).join('')

  const openLink = () => {
    const unsent: Uint8Array<ArrayBuffer>[] = []
    const unread: Uint8Array[] = []
    let receive: ((data: Uint8Array) => void) | null = null
    let socket: WebSocket
    const connect = () => {
      const word = makeWord()
      tellHost(JSON.stringify({ kind: 'link', word }))
      socket = new Socket(`${own.replace('http', 'ws')}/@link/${word}`)
      socket.binaryType = 'arraybuffer'
      socket.onopen = () => {
        for (const data of unsent.splice(0)) socket.send(data)
      }
      socket.onmessage = (event) => {
        const data = new Uint8Array(event.data as ArrayBuffer)
        if (receive) receive(data)
        else unread.push(data)
      }
      // The browser's network process can end and come back under a living page.
      socket.onclose = () => setTimeout(connect, 200)
    }
    connect()
    const files = new Map<string, { file: File; answer(path: string | null): void }>()
    return Object.freeze({
      pathOf: (file: File) =>
        new Promise<string | null>((answer) => {
          const key = makeWord()
          files.set(key, { file, answer })
          tellHost(JSON.stringify({ kind: 'file', key }))
        }),
      file: (key: string) => files.get(key)?.file,
      answerFile(key: string, path: string | null) {
        files.get(key)?.answer(path)
        files.delete(key)
      },
      send(data: Uint8Array<ArrayBuffer>) {
        if (socket.readyState === Socket.OPEN) socket.send(data)
        else unsent.push(data)
      },
      onData(listener: (data: Uint8Array) => void) {
        receive = listener
        for (const data of unread.splice(0)) listener(data)
      },
    })
  }

  let link: ReturnType<typeof openLink> | undefined
  // Asked for late: the first real page can keep the window object of the blank page before it.
  Object.defineProperty(global, 'host', {
    get: () => (self === top && location.origin === own ? (link ??= openLink()) : undefined),
  })
}

export const pageScript = (own: string): string =>
  `(() => { const __name = (f) => f; (${preparePage.toString()})(${JSON.stringify(own)}) })()`
