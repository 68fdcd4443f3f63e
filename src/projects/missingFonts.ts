import { create } from 'zustand'
import type { Layer } from '../layers/layer.ts'
import { readLocal, writeLocal } from '../services/app/localValues.ts'
import { isBundledFontFamily } from '../services/fonts/bundledFontFiles.ts'
import { loadPopularFontCatalog } from '../services/fonts/fontCatalog.ts'
import { ensureFontReady } from '../services/fonts/fontReadiness.ts'
import {
  collectTextLayerFontFamilies,
  countLayersUsingFontFamily,
  splitFontFamiliesByAvailability,
} from '../services/fonts/fontReplacement.ts'
import { ensureSystemFontsLoaded, listSystemFontFamilies } from '../services/fonts/systemFonts.ts'

export interface MissingFontEntry {
  family: string
  layerCount: number
  /** A font that is here. */
  suggestion: string
}
export interface FontNotice {
  /** Names the content, of which the person hears once. */
  key: string
  census: () => Promise<MissingFontEntry[]>
  applyReplace: (from: string, to: string) => void
}

const usualFamily = 'Inter'
const firstWord = (family: string) => family.split(' ')[0]!.toLowerCase()
/** A sister of the missing family, else the program's own. */
function suggestFor(family: string, installed: readonly string[]): string {
  const sister = installed.find((one) => firstWord(one) === firstWord(family))
  return sister ?? (isBundledFontFamily(usualFamily) ? usualFamily : (installed[0] ?? 'sans-serif'))
}

/** The families that these texts are set in and that nothing here can supply. */
export const findMissingFonts = (layers: readonly Layer[]): Promise<MissingFontEntry[]> =>
  findMissingFamilies(collectTextLayerFontFamilies(layers), (family) => countLayersUsingFontFamily(layers, family))

export async function findMissingFamilies(
  families: string[],
  countUses: (family: string) => number,
): Promise<MissingFontEntry[]> {
  if (!families.length) return []
  const [catalog] = await Promise.all([loadPopularFontCatalog(), ensureSystemFontsLoaded()])
  const installedFamilies = listSystemFontFamilies()
  const { missing } = splitFontFamiliesByAvailability(families, {
    installedFamilies,
    catalogFamilies: Array.from(catalog.keys()),
  })
  // Other sources may still have it, such as a font that travelled with the file.
  const found = await Promise.all(missing.map((family) => ensureFontReady(family)))
  return missing
    .filter((_family, index) => !found[index])
    .map((family) => ({
      family,
      layerCount: countUses(family),
      suggestion: suggestFor(family, installedFamilies),
    }))
}

const keptKey = 'hesk-editor-kept-fonts'
const keptFonts = () => readLocal<string[]>(keptKey) ?? []
/** On this computer nobody asks about the family again. */
export const keepFont = (family: string): void =>
  void writeLocal(keptKey, [...keptFonts().filter((one) => one !== family), family])

interface Shown extends Pick<FontNotice, 'applyReplace'> {
  entries: MissingFontEntry[]
}
export const useMissingFonts = create<{ shown: Shown | null }>()(() => ({ shown: null }))
export const closeMissingFonts = (): void => useMissingFonts.setState({ shown: null })

const handled = new Set<string>()
let newest = ''
/** Tells of fonts that the content lacks, unless the person knows already or has gone on to other content. */
export async function promptMissingFonts({ key, census, applyReplace }: FontNotice): Promise<void> {
  newest = key
  if (handled.has(key)) return
  const entries = (await census()).filter(({ family }) => !keptFonts().includes(family))
  if (newest !== key || handled.has(key) || !entries.length) return
  handled.add(key)
  useMissingFonts.setState({ shown: { entries, applyReplace } })
}
