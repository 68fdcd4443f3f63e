/**
 * The page's end of the link.
 * It is sent to the page as text, so it may use nothing from outside itself.
 */
export function installPageLink(own: string): void {
  const global = globalThis as unknown as { heskHost?: (message: string) => void }
  const binding = global.heskHost
  delete global.heskHost
  // A page that keeps the window object of the blank page before it has been here already.
  if (!binding) return
  const tellHost = (message: object) => binding(JSON.stringify(message))

  const Socket = WebSocket
  const randomValues = crypto.getRandomValues.bind(crypto)
  const makeWord = () =>
    Array.from(randomValues(new Uint8Array(16)), (byte) => byte.toString(16).padStart(2, '0')).join('')

  /** An address at which one socket of this page is expected from now on. */
  const announce = (use: 'main' | 'pictures' | 'side') => {
    const word = makeWord()
    tellHost({ kind: 'link', word, use })
    return `${own.replace('http', 'ws')}/@link/${word}`
  }
  const openSocket = (use: 'main' | 'pictures' = 'main') => {
    const unsent: Uint8Array<ArrayBuffer>[] = []
    const unread: Uint8Array[] = []
    let receive: ((data: Uint8Array) => void) | null = null
    let tellBreak = () => {}
    let socket: WebSocket
    const connect = () => {
      socket = new Socket(announce(use))
      socket.binaryType = 'arraybuffer'
      let wasOpen = false
      socket.onopen = () => {
        wasOpen = true
        for (const data of unsent.splice(0)) socket.send(data)
      }
      socket.onmessage = (event) => {
        const data = new Uint8Array(event.data as ArrayBuffer)
        if (receive) receive(data)
        else unread.push(data)
      }
      // The browser's network process can end and come back under a living page.
      socket.onclose = () => {
        setTimeout(connect, 200)
        if (wasOpen) tellBreak()
      }
    }
    connect()
    return {
      send(data: Uint8Array<ArrayBuffer>) {
        const isFree = socket.readyState === Socket.OPEN && socket.bufferedAmount === 0
        if (use === 'pictures' && !isFree) return
        if (socket.readyState === Socket.OPEN) socket.send(data)
        else unsent.push(data)
      },
      onData(listener: (data: Uint8Array) => void) {
        receive = listener
        for (const data of unread.splice(0)) listener(data)
      },
      onBreak: (listener: () => void) => void (tellBreak = listener),
    }
  }
  const openLink = () => {
    const files = new Map<string, { file: File; answer(path: string | null): void }>()
    return Object.freeze({
      ...openSocket(),
      pictures: () => openSocket('pictures'),
      sideAddress: () => announce('side'),
      pathOf: (file: File) =>
        new Promise<string | null>((answer) => {
          const key = makeWord()
          files.set(key, { file, answer })
          tellHost({ kind: 'file', key })
        }),
      file: (key: string) => files.get(key)?.file,
      answerFile(key: string, path: string | null) {
        files.get(key)?.answer(path)
        files.delete(key)
      },
    })
  }

  let link: ReturnType<typeof openLink> | undefined
  const isOwnPage = () => self === top && location.origin === own
  Object.defineProperty(global, 'host', { get: () => (isOwnPage() ? (link ??= openLink()) : undefined) })

  // The browser's question is the only sign of a press on the close button; the host answers it.
  // The host knows when the browser changes the page, but not when the page itself does.
  let isLeaving = false
  const { navigation } = globalThis as unknown as { navigation?: EventTarget }
  navigation?.addEventListener('navigate', (event) => {
    const { destination, downloadRequest } = event as unknown as {
      destination: { sameDocument: boolean }
      downloadRequest: string | null
    }
    if (destination.sameDocument || downloadRequest !== null) return
    isLeaving = true
    setTimeout(() => (isLeaving = false), 1000)
  })
  addEventListener('beforeunload', (event) => {
    if (isOwnPage() && !isLeaving) event.preventDefault()
  })
  const close = window.close
  window.close = () => (isOwnPage() ? tellHost({ kind: 'close' }) : close.call(window))

  // Links that lead out of the program are the host's to follow. A refused pop-up would flash up first.
  const open = window.open
  window.open = function (url?: string | URL, name?: string, features?: string) {
    const address = String(url ?? '')
    if (address === '' || address === 'about:blank') return open.call(window, url, name, features)
    tellHost({ kind: 'leave', url: new URL(address, location.href).href, popup: true, name: name ?? '' })
    return null
  }
  addEventListener('click', (event) => {
    const anchor = event.composedPath().find((node) => node instanceof HTMLAnchorElement)
    if (!anchor?.href || event.defaultPrevented || anchor.hasAttribute('download')) return
    const popup = Boolean(anchor.target) && anchor.target !== '_self'
    if (!popup && (anchor.origin === own || anchor.protocol === 'blob:' || anchor.protocol === 'javascript:')) return
    event.preventDefault()
    tellHost({ kind: 'leave', url: anchor.href, popup, name: popup ? anchor.target : '' })
  })
}
