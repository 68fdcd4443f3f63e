/** Rules for web addresses that people type. A page warns by the rule by which the host will judge. */
const parseAddress = (text: string): URL | null => (URL.canParse(text) ? new URL(text) : null)
const isWeb = ({ protocol }: URL) => protocol === 'https:' || protocol === 'http:'

const neverASite = /^(javascript|data|file|blob|about|vbscript|chrome|wss?)\s*:/i
const hasScheme = /^[a-z][a-z\d+.-]*:/i

/** For pictures of a website: any site that the person's own browser could show, local ones included. */
export function normalizeWebsiteUrl(text: string): string | null {
  const typed = text.trim()
  if (!typed || neverASite.test(typed)) return null
  const address = parseAddress(hasScheme.test(typed) ? typed : `https://${typed}`)
  return address && isWeb(address) && address.hostname ? address.href : null
}

export function normalizeToHttps(text: string): string {
  const typed = text.trim()
  return typed && `https://${typed.replace(/^https?:\/\//i, '')}`
}

const privateHost = /^(127\.|10\.|192\.168\.|169\.254\.|172\.(1[6-9]|2\d|3[01])\.)/
/** Judges the name alone, as an address gives it. */
export function isPrivateOrLoopbackHost(hostName: string): boolean {
  const host = hostName.toLowerCase().replace(/^\[(.*)\]$/, '$1')
  return host === 'localhost' || host === '::1' || host.endsWith('.local') || privateHost.test(host)
}

/** For what the host reads on somebody else's word: public sites over a safe connection, or null. */
export function safeHttpsUrl(text: string): URL | null {
  const address = parseAddress(text)
  return address?.protocol === 'https:' && !isPrivateOrLoopbackHost(address.hostname) ? address : null
}

/** A calendar feed's address, or the sentence that says what is wrong with it. */
export function readCalendarAddress(text: string): URL | string {
  const address = parseAddress(text)
  if (!address) return 'That is not a valid calendar URL.'
  return isWeb(address) ? address : 'Calendar feeds must be http or https URLs.'
}
