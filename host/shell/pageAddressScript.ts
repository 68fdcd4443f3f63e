/**
 * Turns addresses that a page can't load itself into the program's own address: project media, and outside
 * services that answer no other origin. It is sent to the page as text and may use nothing from outside itself.
 */
export function rewriteAddresses(own: string): void {
  const media = 'hesk-asset://local/'
  const ownMedia = `${own}/@asset/`
  const ownOutside = `${own}/@outside/`

  const real = <T>(url: T): T | string => {
    if (self.origin !== own || !(typeof url === 'string' || url instanceof URL)) return url
    const address = String(url)
    if (address.startsWith(media)) return ownMedia + address.slice(media.length)
    if (!/^\s*(https?|wss?):/i.test(address) || !URL.canParse(address)) return url
    const { origin, href } = new URL(address)
    return origin.replace('ws', 'http') === own ? url : ownOutside + encodeURIComponent(href)
  }
  /** What the page wrote: an address of this run must never get into a saved document. */
  const written = <T>(url: T): T | string => {
    if (typeof url !== 'string') return url
    if (url.startsWith(ownMedia)) return media + url.slice(ownMedia.length)
    return url.startsWith(ownOutside) ? decodeURIComponent(url.slice(ownOutside.length)) : url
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
          was.set!.call(this, real(url))
        },
      }),
    })
  }
  for (const type of [HTMLImageElement, HTMLMediaElement, HTMLSourceElement, HTMLVideoElement, HTMLTrackElement]) {
    for (const name of ['src', 'currentSrc', 'poster']) rewriteProperty(type, name)
  }
  const isMediaPart = (element: Element, name: string) =>
    /^(src|poster)$/i.test(name) && /^(img|video|audio|source|track)$/i.test(element.localName)
  type Method = (...values: unknown[]) => unknown
  const builtIn = (type: { prototype: object }, name: string) => Reflect.get(type.prototype, name) as Method
  const setAttribute = builtIn(Element, 'setAttribute')
  const getAttribute = builtIn(Element, 'getAttribute') as (name: string) => string | null
  Element.prototype.setAttribute = function (name, value) {
    setAttribute.call(this, name, isMediaPart(this, name) ? real(value) : value)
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
    const options: RequestInit = { ...init, credentials: 'same-origin', mode: 'same-origin' }
    if (input instanceof Request) {
      const { method, headers, signal, cache, redirect } = input
      // A body that is a stream can't go to a server of this kind.
      const body = input.body ? await input.blob() : undefined
      Object.assign(options, { method, headers, signal, cache, redirect, body }, init && { ...init })
      Object.assign(options, { credentials: 'same-origin', mode: 'same-origin' })
    }
    const answer = await fetchReal(address, options)
    const failure = answer.headers.get('x-hesk-unreachable')
    if (failure !== null) throw new TypeError(`Failed to fetch: ${decodeURIComponent(failure)}`)
    return Object.defineProperty(answer, 'url', { value: written(answer.url) })
  }
  const openRequest = builtIn(XMLHttpRequest, 'open')
  XMLHttpRequest.prototype.open = function (
    this: XMLHttpRequest,
    method: string,
    url: string | URL,
    ...rest: unknown[]
  ) {
    openRequest.call(this, method, real(url), ...(rest.length ? rest : [true]))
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
      super(real(url) as string, options)
    }
  }
}
