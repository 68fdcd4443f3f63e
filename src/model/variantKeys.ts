/** Language code, format id and snapshot id joined by single dots: "en.hd.main". */
export type VariantKey = string
export interface VariantKeyParts {
  languageCode: string
  formatId: string
  snapshotId: string
}
/** The place of one variant in a file. */
export interface VariantAddress {
  slideId: string
  variantKey: VariantKey
}

export const getVariantKey = (languageCode: string, formatId: string, snapshotId: string): VariantKey =>
  `${languageCode}.${formatId}.${snapshotId}`

export const getPrimaryKey = (slide: { primaryLanguage: string; primaryFormatId: string }): VariantKey =>
  getVariantKey(slide.primaryLanguage, slide.primaryFormatId, 'main')

/** Null unless the key has exactly three parts; they may be empty. */
export function parseVariantKey(key: VariantKey): VariantKeyParts | null {
  const parts = key.split('.')
  if (parts.length !== 3) return null
  const [languageCode, formatId, snapshotId] = parts as [string, string, string]
  return { languageCode, formatId, snapshotId }
}

/** The well-formed keys that agree with every criterion given, in the map's order. */
export function filterVariantKeys(variants: object, criteria: Partial<VariantKeyParts> = {}): VariantKey[] {
  const wanted = Object.entries(criteria).filter(([, value]) => value) as [keyof VariantKeyParts, string][]
  return Object.keys(variants).filter((key) => {
    const parts = parseVariantKey(key)
    return parts !== null && wanted.every(([name, value]) => parts[name] === value)
  })
}
