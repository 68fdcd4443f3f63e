import type { BrandExtractionResult, BrandLogo } from '../../bridge/areas/account.ts'
import { normalizeToHttps, safeHttpsUrl } from '../../bridge/webAddresses.ts'
import type { FetchAddress } from '../net/readBody.ts'
import { extractColorsFromSources } from './colors.ts'
import { FETCH_TIMEOUT_MS, fetchWithLimits, MAX_REDIRECTS } from './fetchWithLimits.ts'
import { extractFontsFromSources } from './fonts.ts'
import { findWebsiteResourceUrls } from './websiteResources.ts'

const TEXT_SIZE_CAP_BYTES = 2 * 1024 ** 2
const LOGO_SIZE_CAP_BYTES = 5 * 1024 ** 2
const MAX_LOGO_ATTEMPTS = 3
/** By the ending of an address; the types are tried in this order. */
const LOGO_MIME_ALLOWLIST: [mimeType: string, ending: RegExp][] = [
  ['image/png', /\.png$/i],
  ['image/jpeg', /\.jpe?g$/i],
  ['image/svg+xml', /\.svg$/i],
  ['image/webp', /\.webp$/i],
]

export const emptyResult = (sourceUrl: string, error: string): BrandExtractionResult => ({
  ok: false,
  error,
  sourceUrl,
  colors: { primary: null, extras: [] },
  fonts: [],
  logo: null,
})

const limitsFor = (maxBytes: number) => ({ timeoutMs: FETCH_TIMEOUT_MS, maxRedirects: MAX_REDIRECTS, maxBytes })

async function fetchText(url: string, fetchAddress: FetchAddress): Promise<string | null> {
  const found = await fetchWithLimits(url, limitsFor(TEXT_SIZE_CAP_BYTES), fetchAddress)
  return found && found.bytes.toString('utf8')
}

async function fetchLogoCandidate(url: string, fetchAddress: FetchAddress): Promise<BrandLogo | null> {
  const found = await fetchWithLimits(url, limitsFor(LOGO_SIZE_CAP_BYTES), fetchAddress)
  if (!found?.bytes.length) return null
  const declared = found.contentType.toLowerCase()
  const { pathname } = new URL(found.finalUrl)
  // What a site declares counts, even where the name promises a picture.
  const [mimeType] =
    LOGO_MIME_ALLOWLIST.find(([type, ending]) => (declared ? declared.startsWith(type) : ending.test(pathname))) ?? []
  if (!mimeType) return null
  const filename = `logo.${mimeType.replace('image/', '').replace('+xml', '')}`
  return { data: new Uint8Array(found.bytes), mimeType, filename, sourceUrl: found.finalUrl }
}

async function firstLogo(urls: string[], fetchAddress: FetchAddress): Promise<BrandLogo | null> {
  for (const url of urls) {
    const logo = await fetchLogoCandidate(url, fetchAddress)
    if (logo) return logo
  }
  return null
}

export async function extractBrandFromWebsite(
  inputUrl: string,
  fetchAddress: FetchAddress = fetch,
): Promise<BrandExtractionResult> {
  const sourceUrl = safeHttpsUrl(normalizeToHttps(inputUrl))?.href
  if (!sourceUrl) return emptyResult(inputUrl, 'That URL needs to be a public https:// website address.')
  const html = await fetchText(sourceUrl, fetchAddress)
  if (html === null) return emptyResult(sourceUrl, "Couldn't reach that site.")

  const resources = findWebsiteResourceUrls(html, sourceUrl)
  const css = [...resources.inlineStyleBlocks]
  for (const url of resources.stylesheetUrls) css.push((await fetchText(url, fetchAddress)) ?? '')
  const logoUrls = resources.logoCandidateUrls.slice(0, MAX_LOGO_ATTEMPTS).map(({ url }) => url)
  return {
    ok: true,
    sourceUrl,
    colors: extractColorsFromSources({ css, themeColor: resources.themeColor }),
    fonts: extractFontsFromSources({ css }),
    logo: await firstLogo(logoUrls, fetchAddress),
  }
}
