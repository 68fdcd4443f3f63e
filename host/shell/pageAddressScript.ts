/**
 * Turns addresses that a page can't load itself into the program's own address: project media, and outside
 * services that answer no other origin. It is sent to the page as text and may use nothing from outside itself.
 */
export function rewriteAddresses(own: string): void {
  const media = 'hesk-asset://local/'
  const ownMedia = `${own}/@asset/`
  const outsidePath = '/@outside/'
  /**
   * The browser keeps six connections to an address and no more. Each service gets a port of its own, so that one that
   * hangs holds up neither the others nor the media and scripts of a slide. The launch's cookie goes to every port.
   */
  const roadTo = (service: string) => {
    const hash = Array.from(service).reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0)) % 40_009, 0)
    return `${own}:${20_000 + hash}${outsidePath}`
  }
  const isOutside = (url: unknown) => typeof url === 'string' && url.startsWith(`${own}:`)

  const real = <T>(url: T): T | string => {
    if (self.origin !== own || !(typeof url === 'string' || url instanceof URL)) return url
    const address = String(url)
    if (address.startsWith(media)) return ownMedia + address.slice(media.length)
    if (isOutside(address) || !/^\s*(https?|wss?):/i.test(address) || !URL.canParse(address)) return url
    const { origin, href } = new URL(address)
    return origin.replace('ws', 'http') === own ? url : roadTo(origin) + encodeURIComponent(href)
  }
  /** What the page wrote: an address of this run must never get into a saved document. */
  const written = <T>(url: T): T | string => {
    if (typeof url !== 'string') return url
    if (url.startsWith(ownMedia)) return media + url.slice(ownMedia.length)
    return isOutside(url) ? decodeURIComponent(url.slice(url.indexOf(outsidePath) + outsidePath.length)) : url
  }

  type Method = (...values: unknown[]) => unknown
  const builtIn = (type: { prototype: object }, name: string) => Reflect.get(type.prototype, name) as Method
  const setAttribute = builtIn(Element, 'setAttribute')
  const getAttribute = builtIn(Element, 'getAttribute') as (name: string) => string | null
  /** From another port media need the cookie to be served, and this mark to be read from a canvas. */
  const loadedBy = (element: Element, url: unknown) => {
    const address = real(url)
    if (isOutside(address)) setAttribute.call(element, 'crossorigin', 'use-credentials')
    return address
  }

  const rewriteProperty = (type: { prototype: object }, name: string) => {
    const was = Object.getOwnPropertyDescriptor(type.prototype, name)
    if (!was?.get) return
    Object.defineProperty(type.prototype, name, {
      ...was,
      get(this: Element) {
        return written(was.get!.call(this))
      },
      ...(was.set && {
        set(this: Element, url: unknown) {
          was.set!.call(this, loadedBy(this, url))
        },
      }),
    })
  }
  for (const type of [HTMLImageElement, HTMLMediaElement, HTMLSourceElement, HTMLVideoElement, HTMLTrackElement]) {
    for (const name of ['src', 'currentSrc', 'poster']) rewriteProperty(type, name)
  }
  for (const { prototype } of [HTMLImageElement, HTMLMediaElement]) {
    const was = Object.getOwnPropertyDescriptor(prototype, 'crossOrigin')!
    Object.defineProperty(prototype, 'crossOrigin', {
      ...was,
      set(this: Element, mode: unknown) {
        if (!isOutside(getAttribute.call(this, 'src'))) was.set!.call(this, mode)
      },
    })
  }
  const isMediaPart = (element: Element, name: string) =>
    /^(src|poster)$/i.test(name) && /^(img|video|audio|source|track)$/i.test(element.localName)
  Element.prototype.setAttribute = function (name, value) {
    setAttribute.call(this, name, isMediaPart(this, name) ? loadedBy(this, value) : value)
  }
  Element.prototype.getAttribute = function (name) {
    const value = getAttribute.call(this, name)
    return isMediaPart(this, name) ? written(value) : value
  }
  // Media written as HTML came past all that; left so, it plays but can't seek.
  addEventListener(
    'loadstart',
    ({ target }) => {
      if (!(target instanceof HTMLMediaElement)) return
      const source = getAttribute.call(target, 'src')
      if (source !== null && real(source) !== source) target.src = source
    },
    true,
  )

  const fetchReal = globalThis.fetch
  globalThis.fetch = async function (input, init) {
    const url = input instanceof Request ? input.url : String(input)
    const address = real(url)
    if (address === url) return fetchReal(input, init)
    // Without the cookie of this launch the host answers nobody.
    const withCookie = { credentials: 'include', mode: 'cors' } as const
    const options: RequestInit = { ...init, ...withCookie }
    if (input instanceof Request) {
      const { method, headers, signal, cache, redirect } = input
      // A body that is a stream can't go to a server of this kind.
      const body = input.body ? await input.blob() : undefined
      Object.assign(options, { method, headers, signal, cache, redirect, body }, init && { ...init })
      Object.assign(options, withCookie)
    }
    const answer = await fetchReal(address, options)
    const failure = answer.headers.get('x-hesk-unreachable')
    if (failure !== null) throw new TypeError(whyUnreachable(url), { cause: decodeURIComponent(failure) })
    return Object.defineProperty(answer, 'url', { value: written(answer.url) })
  }
  /** Screens show a failure's message as it is. */
  function whyUnreachable(url: string): string {
    const { hostname } = new URL(url, location.href)
    if (hostname.endsWith('.example')) return 'No address is set for this service in this installation.'
    return `There is no answer from ${hostname}. Check the connection to the network.`
  }
  const openRequest = builtIn(XMLHttpRequest, 'open')
  XMLHttpRequest.prototype.open = function (
    this: XMLHttpRequest,
    method: string,
    url: string | URL,
    ...rest: unknown[]
  ) {
    const address = real(url)
    openRequest.call(this, method, address, ...(rest.length ? rest : [true]))
    if (isOutside(address)) this.withCredentials = true
  }

  const viaOwnAddress = (url: string | URL) => String(real(url)).replace(/^http:/, 'ws:')
  const OwnSocket = class WebSocket extends globalThis.WebSocket {
    constructor(url: string | URL, protocols?: string | string[]) {
      super(viaOwnAddress(url), protocols)
    }
  }
  globalThis.WebSocket = OwnSocket
  globalThis.EventSource = class EventSource extends globalThis.EventSource {
    constructor(url: string | URL, options?: EventSourceInit) {
      super(real(url) as string, real(url) === url ? options : { withCredentials: true })
    }
  }
}
