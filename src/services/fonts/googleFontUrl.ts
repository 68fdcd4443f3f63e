import { isSlanted, normalizeFamily } from './fontFaceKey.ts'
import { fetchFontSources, googleFontSettings, pickFontSource } from './googleFonts.ts'

export interface GoogleFontFile {
  url: string
  format: 'ttf' | 'otf' | 'woff' | 'woff2'
}
const found = new Map<string, Promise<GoogleFontFile | null>>()

async function lookUp(family: string, weight: number, style: string): Promise<GoogleFontFile | null> {
  try {
    const name = encodeURIComponent(family)
    const query = isSlanted(style) ? `${name}:ital,wght@1,${weight}` : `${name}:wght@${weight}`
    const ownLookUp = async () => {
      if (!googleFontSettings.isEnabled) return undefined
      const sources = await fetchFontSources(query)
      return pickFontSource(sources.filter((source) => source.url.startsWith('https://')))?.url
    }
    const url = (await globalThis.desktopAPI?.resolveGoogleFontUrl?.(family, weight, style)) || (await ownLookUp())
    if (!url) return null
    const ending = /\.(otf|woff2|woff)(?=$|[?#])/i.exec(url)?.[1]?.toLowerCase()
    return { url, format: (ending as GoogleFontFile['format']) ?? 'ttf' }
  } catch (error) {
    console.warn('[googleFontUrl] lookup failed:', family, weight, style, error)
    return null
  }
}

/** An address from which anybody can load the face; the answer, a miss included, holds for the window's life. */
export function resolveGoogleFontUrl(family: string, weight = 400, style = 'normal'): Promise<GoogleFontFile | null> {
  const key = `${normalizeFamily(family)}::${weight}::${style}`
  const lookup = found.get(key) ?? lookUp(family, weight, style)
  found.set(key, lookup)
  return lookup
}
