import { normalizeHexColor } from '../../src/model/layerLists.ts'

const MAX_STYLESHEETS = 5

const logoRanks = { 'apple-touch-icon': 1, 'og-image': 2, favicon: 3, 'logo-img': 4, 'header-img': 5 }
export interface LogoCandidate {
  url: string
  kind: keyof typeof logoRanks
  rank: number
  declaredSize?: number
}
export interface WebsiteResources {
  stylesheetUrls: string[]
  logoCandidateUrls: LogoCandidate[]
  inlineStyleBlocks: string[]
  themeColor: string | null
}
type Attributes = Map<string, string>

// A name is looked for at its beginning alone: a hostile page could otherwise hold the host for minutes.
const attribute = /(?<![^\s"'=<>/])([^\s"'=<>/]+)\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]+))/g
export const parseTagAttributes = (tag: string): Attributes =>
  new Map(
    Array.from(tag.matchAll(attribute), ([, name, ...values]) => [
      name!.toLowerCase(),
      values.find((value) => value !== undefined)!,
    ]),
  )

function listTags(html: string, name: string): Attributes[] {
  const closed = html.slice(0, html.lastIndexOf('>') + 1)
  return Array.from(closed.matchAll(new RegExp(`<${name}(?=[\\s/>])([^>]*)>`, 'gi')), ([, inner]) =>
    parseTagAttributes(inner!),
  )
}

/** What stands between the tags of every such element, as far as each is closed. */
function* listContents(html: string, name: string): Generator<string> {
  const opening = new RegExp(`<${name}(?=[\\s/>])[^>]*>`, 'gi')
  const closing = new RegExp(`</${name}\\s*>`, 'gi')
  const closed = html.slice(0, html.lastIndexOf('>') + 1)
  while (opening.exec(closed)) {
    closing.lastIndex = opening.lastIndex
    const end = closing.exec(closed)
    if (!end) return
    yield closed.slice(opening.lastIndex, end.index)
    opening.lastIndex = closing.lastIndex
  }
}

export function resolveResourceUrl(href: string | undefined, baseUrl: string): string | null {
  if (!href || !URL.canParse(href, baseUrl)) return null
  const address = new URL(href, baseUrl)
  return /^https?:$/.test(address.protocol) ? address.href : null
}

export function largestDeclaredSize(sizes = ''): number | undefined {
  const widths = sizes.split(/\s+/).map((token) => Number(/^(\d+)x\d+$/i.exec(token)?.[1] ?? 0))
  return Math.max(...widths) || undefined
}

const candidate = (kind: LogoCandidate['kind'], url: string): LogoCandidate => ({ url, kind, rank: logoRanks[kind] })

function readLinks(html: string, baseUrl: string) {
  const stylesheetUrls = new Set<string>()
  const touchIcons: LogoCandidate[] = []
  const favicons: LogoCandidate[] = []
  for (const link of listTags(html, 'link')) {
    const url = resolveResourceUrl(link.get('href'), baseUrl)
    const rel = link.get('rel')?.toLowerCase() ?? ''
    if (!url) continue
    const icon = (kind: LogoCandidate['kind']) => ({
      ...candidate(kind, url),
      declaredSize: largestDeclaredSize(link.get('sizes')),
    })
    if (rel.includes('stylesheet')) {
      if (stylesheetUrls.size < MAX_STYLESHEETS) stylesheetUrls.add(url)
    } else if (rel.includes('apple-touch-icon')) touchIcons.push(icon('apple-touch-icon'))
    else if (rel.includes('icon')) favicons.push(icon('favicon'))
  }
  const largest = favicons.toSorted((a, b) => (b.declaredSize ?? 0) - (a.declaredSize ?? 0))
  return { stylesheetUrls: [...stylesheetUrls], icons: [touchIcons[0], largest[0]] }
}

function readMeta(html: string, baseUrl: string) {
  const named = (wanted: string) =>
    listTags(html, 'meta')
      .filter((meta) => (meta.get('property') ?? meta.get('name'))?.toLowerCase() === wanted)
      .map((meta) => meta.get('content'))
  const first = <T>(values: (T | null | undefined)[]) => values.find((value) => value !== null && value !== undefined)
  return {
    picture: first(named('og:image').map((content) => resolveResourceUrl(content, baseUrl))),
    themeColor: first(named('theme-color').map(normalizeHexColor)) ?? null,
  }
}

function findLogoImages(html: string, baseUrl: string) {
  const addressOf = (image: Attributes | undefined) => resolveResourceUrl(image?.get('src'), baseUrl)
  const named = listTags(html, 'img').filter((image) => /logo/i.test(image.get('src') ?? ''))
  const [header = ''] = listContents(html, 'header')
  return { named: named.map(addressOf).find(Boolean), inHeader: addressOf(listTags(header, 'img')[0]) }
}

/** Finds, by patterns alone, what a page says about its looks. Nothing of it runs. */
export function findWebsiteResourceUrls(html: string, baseUrl: string): WebsiteResources {
  const { stylesheetUrls, icons } = readLinks(html, baseUrl)
  const { picture, themeColor } = readMeta(html, baseUrl)
  const { named, inHeader } = findLogoImages(html, baseUrl)
  const byRank = [
    icons[0],
    picture ? candidate('og-image', picture) : undefined,
    icons[1],
    named ? candidate('logo-img', named) : undefined,
    inHeader ? candidate('header-img', inHeader) : undefined,
  ].filter((one) => one !== undefined)
  return {
    stylesheetUrls,
    logoCandidateUrls: byRank.filter(({ url }, index) => byRank.findIndex((other) => other.url === url) === index),
    inlineStyleBlocks: [...listContents(html, 'style')],
    themeColor,
  }
}
