/** What the font picker filters by, in the order of its chips. */
export const fontStructures = [
  { value: 'sans', label: 'Sans' },
  { value: 'serif', label: 'Serif' },
  { value: 'slab', label: 'Slab' },
  { value: 'display', label: 'Display' },
  { value: 'script', label: 'Script' },
  { value: 'handwritten', label: 'Handwritten' },
  { value: 'monospace', label: 'Mono' },
  { value: 'blackletter', label: 'Blackletter' },
] as const
export const fontFeelings = [
  { value: 'calm', label: 'Calm' },
  { value: 'friendly', label: 'Friendly' },
  { value: 'elegant', label: 'Elegant' },
  { value: 'playful', label: 'Playful' },
  { value: 'loud', label: 'Loud' },
  { value: 'serious', label: 'Serious' },
] as const

export interface FontProperties {
  isMonospace: boolean
  weight: number
  isItalic: boolean
  isVariable: boolean
}
export interface FontScripts {
  latin: boolean
  greek: boolean
  cyrillic: boolean
  hebrew: boolean
  arabic: boolean
}
export interface FontEmbedding {
  /** The font's licence bits forbid carrying it in a file. */
  isRestricted: boolean
}
export interface PartialFontClassification {
  structure: string | null
  /** 0 to 1. */
  structureConfidence: number
  themes: string[]
  feelings: Record<string, number>
  seasons: string[]
  /** How much the font is made for large sizes, 0 to 100. */
  displayScore: number
  properties: FontProperties | null
  scripts: FontScripts | null
  embedding: FontEmbedding | null
  source: 'binary' | 'google-tags' | 'unknown'
}
export interface FontClassification extends Omit<
  PartialFontClassification,
  'structure' | 'structureConfidence' | 'properties' | 'scripts' | 'embedding'
> {
  family: string
  structure: string
  confidence: number
  properties: FontProperties
  scripts: FontScripts
  embedding: FontEmbedding
}

const defaults = {
  properties: { isMonospace: false, weight: 400, isItalic: false, isVariable: false },
  scripts: { latin: true, greek: false, cyrillic: false, hebrew: false, arabic: false },
  embedding: { isRestricted: false },
}
type Part = PartialFontClassification | null | undefined

/** The surest structure wins; a file that is monospaced overrules any opinion but "symbol". */
export function mergeFontClassifications(family: string, tags: Part, file: Part, other?: Part): FontClassification {
  const parts = [tags, file, other].filter((part) => !!part)
  let best: PartialFontClassification | null = null
  for (const part of parts)
    if (part.structure && part.structureConfidence > (best?.structureConfidence ?? 0)) best = part
  const isMonospace = file?.properties?.isMonospace === true && best?.structure !== 'symbol'
  const confidence = best?.structureConfidence ?? 0
  const source = best?.source ?? 'unknown'
  return {
    family,
    structure: isMonospace ? 'monospace' : (best?.structure ?? 'sans'),
    confidence: isMonospace ? Math.max(0.9, confidence) : confidence,
    source: isMonospace && source === 'unknown' ? 'binary' : source,
    themes: tags?.themes ?? [],
    feelings: tags?.feelings ?? {},
    seasons: tags?.seasons ?? [],
    displayScore: Math.max(0, ...parts.map((part) => part.displayScore)),
    properties: file?.properties ?? { ...defaults.properties },
    scripts: file?.scripts ?? { ...defaults.scripts },
    embedding: file?.embedding ?? { ...defaults.embedding },
  }
}
