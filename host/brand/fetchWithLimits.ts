import { safeHttpsUrl } from '../../bridge/webAddresses.ts'
import { findMakerServices } from '../makerServices.ts'
import { readBodyCapped, type FetchAddress } from '../net/readBody.ts'
import { withTimeLimit } from '../net/timeLimit.ts'

export const FETCH_TIMEOUT_MS = 10_000
export const MAX_REDIRECTS = 3
/** A site that sends its page drop by drop must not hold the wizard for ever. */
const bodyWithinMs = 30_000

export interface FetchLimits {
  timeoutMs: number
  maxBytes: number
  maxRedirects: number
}
export interface FetchedResource {
  bytes: Buffer
  contentType: string
  finalUrl: string
}

const USER_AGENT = `ZaviVuvido-BrandKitImporter/1.0 (+${findMakerServices().site})`
const headers = { 'User-Agent': USER_AGENT, Accept: '*/*' }

/** One hop: the resource, the address that it redirects to, or null. */
async function fetchHop(address: URL, limits: FetchLimits, fetchAddress: FetchAddress) {
  const wholeLimit = AbortSignal.timeout(limits.timeoutMs + bodyWithinMs)
  return withTimeLimit(limits.timeoutMs, async (answerLimit, stopLimit) => {
    const signal = AbortSignal.any([answerLimit, wholeLimit])
    const response = await fetchAddress(address.href, { redirect: 'manual', headers, signal })
    stopLimit()
    if (response.status >= 300 && response.status < 400) {
      const location = response.headers.get('location')
      await response.body?.cancel()
      return location && URL.canParse(location, address) ? safeHttpsUrl(new URL(location, address).href) : null
    }
    const bytes = response.ok ? await readBodyCapped(response, limits.maxBytes) : null
    const contentType = response.headers.get('content-type') ?? ''
    return bytes && { bytes, contentType, finalUrl: address.href }
  }).catch(() => null)
}

/** Every hop is held to a public host and a safe connection; what doesn't fit its limit whole is nothing. */
export async function fetchWithLimits(
  url: string,
  limits: FetchLimits,
  fetchAddress: FetchAddress,
): Promise<FetchedResource | null> {
  let address = safeHttpsUrl(url)
  for (let hop = 0; address && hop <= limits.maxRedirects; hop += 1) {
    const found: FetchedResource | URL | null = await fetchHop(address, limits, fetchAddress)
    if (!(found instanceof URL)) return found
    address = found
  }
  return null
}
