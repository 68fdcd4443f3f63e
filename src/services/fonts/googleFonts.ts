/** Where web fonts come from; a church behind a filter, or a test, points it elsewhere or switches it off. */
export const googleFontSettings = {
  stylesheetAddress: 'https://fonts.googleapis.com/css2',
  isEnabled: true,
}

export interface FontSource {
  url: string
  ranges: [first: number, last: number][]
}

/** "U+0590-05FF, U+4??" as pairs; nothing readable covers everything. */
export function parseUnicodeRange(text: string): [number, number][] {
  return Array.from(text.matchAll(/U\+([0-9a-f?]{1,6})(?:-([0-9a-f]{1,6}))?/gi), ([, first, last]) => [
    parseInt(first!.replaceAll('?', '0'), 16),
    parseInt(last ?? first!.replaceAll('?', 'f'), 16),
  ])
}
export const inUnicodeRange = (ranges: readonly [number, number][], codePoint: number): boolean =>
  !ranges.length || ranges.some(([first, last]) => codePoint >= first && codePoint <= last)

/** The font files of a style sheet with the characters that each holds. */
export function readFontSources(stylesheet: string): FontSource[] {
  return Array.from(stylesheet.matchAll(/@font-face\s*{([^}]*)}/g), ([, rule]) => ({
    url: /src:[^;]*?url\(\s*["']?([^"')]+)/.exec(rule!)?.[1] ?? '',
    ranges: parseUnicodeRange(/unicode-range:([^;]+)/.exec(rule!)?.[1] ?? ''),
  })).filter((source) => source.url)
}

/** Sheets begin with rare scripts: the first file often lacks every letter of the text. */
export function pickFontSource(sources: readonly FontSource[], text = 'Aa'): FontSource | undefined {
  const characters = Array.from(text, (character) => character.codePointAt(0)!)
  const covered = (source: FontSource) => characters.filter((one) => inUnicodeRange(source.ranges, one)).length
  return sources.toSorted((a, b) => covered(b) - covered(a))[0]
}

const answerWithinMs = 8000

/** Pictures wait for their fonts, and a network that swallows requests would hold them for minutes. */
async function fetchInTime(address: string): Promise<Response> {
  const limit = new AbortController()
  const timer = setTimeout(() => limit.abort(), answerWithinMs)
  try {
    return await fetch(address, { signal: limit.signal })
  } finally {
    // Large fonts take their time on a slow line.
    clearTimeout(timer)
  }
}

export async function fetchFontSources(familyQuery: string): Promise<FontSource[]> {
  const address = `${googleFontSettings.stylesheetAddress}?family=${familyQuery}&display=swap`
  const answer = await fetchInTime(address)
  return answer.ok ? readFontSources(await answer.text()) : []
}

export async function fetchGoogleWebFontBytes(family: string, weight: number | null): Promise<Uint8Array | null> {
  if (!googleFontSettings.isEnabled) return null
  try {
    const sources = await fetchFontSources(encodeURIComponent(family) + (weight === null ? '' : `:wght@${weight}`))
    const source = pickFontSource(sources.filter(({ url }) => url.includes('.woff2')))
    const answer = source && (await fetchInTime(source.url))
    return answer?.ok ? new Uint8Array(await answer.arrayBuffer()) : null
  } catch (error) {
    console.warn('[FontBinaryProvider] Google fetch failed:', family, error)
    return null
  }
}
