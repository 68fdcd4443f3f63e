import { isBundledFontFamily } from './bundledFontFiles.ts'
import { getFontCatalog } from './fontCatalog.ts'
import { googleFontSettings } from './googleFonts.ts'
import { fontWeightLabel, staticFontWeights } from './popularFonts.ts'
import { getSystemFontFamilyInfo, isBuiltInFontFamily, isSystemFontInstalled } from './systemFonts.ts'

const loadedKeys = new Set<string>()

const knownWeights = (family: string): readonly number[] | undefined =>
  getFontCatalog().get(family)?.weights ?? staticFontWeights.get(family)

export interface FontRequest {
  key: string
  /** Style sheet addresses, the best first. */
  addresses: string[]
  weights: number[]
}

/** The endpoint refuses a whole sheet for one face that a family lacks, so simpler ones follow. */
export function webFontRequest(family: string, wanted?: readonly number[]): FontRequest {
  const name = encodeURIComponent(family)
  const address = (faces: string) => `${googleFontSettings.stylesheetAddress}?family=${name}${faces}&display=swap`
  const range = getFontCatalog().get(family)?.variableWeightRange
  const known = knownWeights(family)
  const allowed = known ?? [400]
  const weights = wanted ? wanted.filter((weight) => allowed.includes(weight)) : Array.from(allowed)
  if (range) {
    const span = `${range.min}..${range.max}`
    const addresses = [address(`:ital,wght@0,${span};1,${span}`), address(`:wght@${span}`), address('')]
    return { key: `${family}:variable:ital`, addresses, weights }
  }
  if (!known || !weights.length) return { key: `${family}:regular`, addresses: [address('')], weights }
  const tuples = [0, 1].flatMap((italic) => weights.map((weight) => `${italic},${weight}`))
  const upright = weights.toSorted((a, b) => a - b).join(';')
  const addresses = [address(`:ital,wght@${tuples.join(';')}`), address(`:wght@${upright}`), address('')]
  return { key: `${family}:${weights.join(',')}:ital`, addresses, weights }
}

const answerWithinMs = 8000

function addStylesheet(address: string, family: string, limit: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const link = document.createElement('link')
    link.rel = 'stylesheet'
    link.href = address
    const fail = () => {
      // A broken link would count as loaded the next time.
      link.remove()
      reject(new Error(`Failed to load font: ${family}`))
    }
    link.addEventListener('load', () => {
      limit.removeEventListener('abort', fail)
      resolve()
    })
    link.addEventListener('error', fail)
    limit.addEventListener('abort', fail)
    document.head.append(link)
  })
}
const hasStylesheet = (address: string): boolean =>
  Array.from(document.querySelectorAll<HTMLLinkElement>('link[rel="stylesheet"]')).some((link) => link.href === address)

/** Whoever chose the family waits for this, also behind a network that swallows requests. */
async function addFirstThatLoads(addresses: readonly string[], family: string): Promise<void> {
  const limit = AbortSignal.timeout(answerWithinMs)
  for (const [index, address] of addresses.entries()) {
    try {
      return await addStylesheet(address, family, limit)
    } catch (error) {
      if (limit.aborted || index === addresses.length - 1) throw error
    }
  }
}

async function waitForFaces(family: string, weights: readonly number[]): Promise<void> {
  const regular = weights.includes(400) ? 400 : (weights[0] ?? 400)
  const wanted = new Set([regular, ...[300, 500, 600, 700].filter((weight) => weights.includes(weight))])
  const faces = Array.from(wanted, (weight) => [
    `${weight} 16px "${family}"`,
    `italic ${weight} 16px "${family}"`,
  ]).flat()
  await Promise.allSettled(faces.map((face) => document.fonts?.load(face)))
}

/** Makes a family usable in the page's own text. What fails is tried again by the next call. */
export async function loadWebFont(family: string, wanted?: readonly number[]): Promise<void> {
  if (isSystemFontInstalled(family) || isBuiltInFontFamily(family)) return void loadedKeys.add(`${family}:system`)
  if (isBundledFontFamily(family)) return void loadedKeys.add(`${family}:bundled`)
  if (!googleFontSettings.isEnabled) return
  const { key, addresses, weights } = webFontRequest(family, wanted)
  if (loadedKeys.has(key)) return
  try {
    if (!hasStylesheet(addresses[0]!)) {
      await addFirstThatLoads(addresses, family)
      await waitForFaces(family, weights)
    }
    loadedKeys.add(key)
  } catch {
    // Offline, most likely: the family shows in its stand-in.
  }
}

export const isWebFontLoaded = (family: string): boolean =>
  isSystemFontInstalled(family) ||
  isBuiltInFontFamily(family) ||
  isBundledFontFamily(family) ||
  Array.from(loadedKeys).some((key) => key.startsWith(`${family}:`))

export interface FontWeightOption {
  value: number
  label: string
}
export function getAvailableWeights(family: string): FontWeightOption[] {
  const inCatalog = getFontCatalog().get(family)?.weights
  const weights = (inCatalog?.length ? inCatalog : undefined) ??
    getSystemFontFamilyInfo(family)?.weights ??
    staticFontWeights.get(family) ?? [400]
  return weights.map((value) => ({ value, label: fontWeightLabel(value) }))
}
export const hasBoldWeight = (family: string): boolean => getAvailableWeights(family).some(({ value }) => value >= 700)
export const hasItalicStyle = (family: string): boolean => getSystemFontFamilyInfo(family)?.hasItalic ?? true
