import { toastService } from '../app/toastService.ts'

const scheme = /^[a-z][a-z\d+.-]*:/i
/** What follows the colon is a port, so what stands before it is no scheme. */
const hostWithPort = /^[\w-]+(\.[\w-]+)+:\d+([/?#]|$)/
const hostName = /^[\w-]+(\.[\w-]+)+($|[/?#:])/
const exampleAddress = 'church.example'

/** Null for all but addresses of the web. */
export function normalizeWebAddress(typed: string): string | null {
  const text = typed.trim()
  const address = scheme.test(text) && !hostWithPort.test(text) ? text : `https://${text}`
  const url = URL.canParse(address) ? new URL(address) : null
  return url?.hostname && /^https?:$/.test(url.protocol) ? url.href : null
}
const displayHost = (address: string): string =>
  (URL.canParse(address) && new URL(address).host.replace(/^www\./, '')) || address
const screenshotFileName = (address: string): string =>
  `${displayHost(address).replace(/[/\\:*?"<>|]/g, '-') || 'website'}.png`

export type VideoArgument = { kind: 'browse' } | { kind: 'link'; url: string } | { kind: 'refused'; raw: string }
export function parseVideoArgument(typed: string): VideoArgument {
  const raw = typed.trim()
  const url = scheme.test(raw) || hostName.test(raw) ? normalizeWebAddress(raw) : null
  if (url) return { kind: 'link', url }
  return scheme.test(raw) ? { kind: 'refused', raw } : { kind: 'browse' }
}
export const videoNameFromUrl = (address: string): string =>
  (URL.canParse(address) && new URL(address).pathname.split('/').findLast(Boolean)) || displayHost(address)

function describeFailure(reason: string, host: string): string {
  if (reason === 'timeout') return `${host} took too long to load, so there's no screenshot yet.`
  if (reason === 'invalid-url') return `${host} isn't a web address we can open.`
  if (reason === 'busy') return 'Still capturing the last page — try again in a moment.'
  return `Couldn't reach ${host} — check the address, or your connection.`
}

/** Null when there is no picture; the person was told why. */
export async function captureWebsiteForDocument(typed: string): Promise<{ url: string; file: File } | null> {
  const url = normalizeWebAddress(typed)
  const host = globalThis.desktopAPI?.image
  if (!typed.trim()) toastService.error(`Type the address after the command — /website ${exampleAddress}.`)
  else if (!url)
    toastService.error(`"${typed.trim()}" isn't a web address we can open — try /website ${exampleAddress}.`)
  else if (!host) toastService.warning('Website screenshots need the desktop app.')
  if (!url || !host) return null
  const answer = await host.captureWebsite(url, { width: 1920, height: 1080 })
  if (answer.ok)
    return { url, file: new File([new Uint8Array(answer.data)], screenshotFileName(url), { type: 'image/png' }) }
  toastService.error(describeFailure(answer.reason, displayHost(url)))
  return null
}
