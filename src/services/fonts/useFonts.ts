import { useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { CURATED_FAMILIES } from './curatedFonts.ts'
import { getFontCatalog, loadPopularFontCatalog, subscribeFontCatalog } from './fontCatalog.ts'
import { popularFontFamilies } from './popularFonts.ts'
import {
  ensureSystemFontsLoaded,
  isSystemFontInstalled,
  listSystemFontFamilies,
  reloadSystemFonts,
  subscribeSystemFonts,
} from './systemFonts.ts'
import { getAvailableWeights, hasBoldWeight, hasItalicStyle, isWebFontLoaded, loadWebFont } from './webFonts.ts'

export interface ListedFont {
  family: string
  source: 'system' | 'google'
}

let hasWarmedUp = false
function warmUp(): void {
  if (hasWarmedUp) return
  hasWarmedUp = true
  const families = popularFontFamilies.filter((family) => !isSystemFontInstalled(family)).slice(0, 10)
  for (const family of families) void loadWebFont(family, [400, 700])
}

function listAll(installed: readonly string[]): ListedFont[] {
  const listed = new Map<string, ListedFont>(installed.map((family) => [family, { family, source: 'system' }]))
  for (const family of [...CURATED_FAMILIES, ...popularFontFamilies])
    if (!listed.has(family)) listed.set(family, { family, source: 'google' })
  return Array.from(listed.values())
}
const ensureCatalog = async (): Promise<void> => {
  await loadPopularFontCatalog()
}

const shared = {
  curatedFonts: CURATED_FAMILIES,
  popularFonts: popularFontFamilies,
  loadFont: loadWebFont,
  isFontLoaded: isWebFontLoaded,
  isLocalFont: isSystemFontInstalled,
  getAvailableWeights,
  hasBoldWeight,
  hasItalicStyle,
  requestSystemFonts: reloadSystemFonts,
  ensureCatalog,
}

/** The font families that can be chosen, and what the page needs to show them. */
export function useFonts() {
  const systemFonts = useSyncExternalStore(subscribeSystemFonts, listSystemFontFamilies)
  useSyncExternalStore(subscribeFontCatalog, getFontCatalog)
  const [state, setState] = useState<{ loading: boolean; error: string | null }>({ loading: true, error: null })
  useEffect(() => {
    let isMounted = true
    const settle = (error: string | null) => {
      if (isMounted) setState({ loading: false, error })
      warmUp()
    }
    ensureSystemFontsLoaded().then(
      () => settle(null),
      (error: unknown) => settle((error instanceof Error && error.message) || 'Failed to load font data'),
    )
    return () => {
      isMounted = false
    }
  }, [])
  const allFonts = useMemo(() => listAll(systemFonts), [systemFonts])
  return { ...shared, systemFonts, allFonts, ...state }
}
