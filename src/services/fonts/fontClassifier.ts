import { mergeFontClassifications, type FontClassification, type PartialFontClassification } from './fontClasses.ts'
import { bundledFontFiles } from './bundledFontFiles.ts'
import { normalizeFamily } from './fontFaceKey.ts'
import { getRegisteredParsedFont } from './fontRegistry.ts'
import { findPostScriptNameForFamily, readLocalFontBytes } from './systemFonts.ts'

interface TagMeaning {
  structure?: string
  theme?: string
  feeling?: string
  season?: string
}
export interface GoogleFontTags {
  $comment?: string
  source?: string
  vocabulary: Record<string, TagMeaning>
  families: Record<string, Partial<Record<string, number>>>
}

let tags: GoogleFontTags | null = null
let tagIndex = new Map<string, Partial<Record<string, number>>>()
let loadingTags: Promise<GoogleFontTags | null> | null = null

async function loadTags(): Promise<GoogleFontTags | null> {
  try {
    const data: GoogleFontTags = await import('./googleFontTags.ts')
    if (!data.vocabulary || !data.families) {
      console.warn('[googleFontTags] malformed tag data')
      return null
    }
    tagIndex = new Map(Object.entries(data.families).map(([family, scores]) => [normalizeFamily(family), scores]))
    return (tags = data)
  } catch (error) {
    console.warn('[googleFontTags] failed to load tag data:', error)
    return null
  }
}
export async function ensureGoogleFontTags(): Promise<GoogleFontTags | null> {
  if (tags) return tags
  loadingTags ??= loadTags().finally(() => (loadingTags = null))
  return loadingTags
}
export const getTaggedFamilies = (): string[] => Object.keys(tags?.families ?? {})

const fewestPoints = 25

export function classifyTagScores(
  scores: Partial<Record<string, number>>,
  vocabulary: GoogleFontTags['vocabulary'],
): PartialFontClassification {
  const [themes, seasons] = [new Set<string>(), new Set<string>()]
  const feelings: Record<string, number> = {}
  let [structure, best, display]: [string | null, number, number] = [null, 0, 0]
  for (const [tag, score = 0] of Object.entries(scores)) {
    const meaning = vocabulary[tag] ?? {}
    if (meaning.structure && score > best) [structure, best] = [meaning.structure, score]
    if (meaning.structure && !['sans', 'serif', 'slab', 'monospace'].includes(meaning.structure))
      display = Math.max(display, score)
    if (score < fewestPoints) continue
    if (meaning.theme) themes.add(meaning.theme)
    if (meaning.season) seasons.add(meaning.season)
    if (meaning.feeling) feelings[meaning.feeling] = score / 100
  }
  return {
    structure,
    structureConfidence: structure ? (best >= 50 ? 1 : 0.7) : 0,
    themes: Array.from(themes),
    feelings,
    seasons: Array.from(seasons),
    displayScore: Math.min(100, display + (themes.has('wedding') || themes.has('western') ? 10 : 0)),
    properties: null,
    scripts: null,
    embedding: null,
    source: 'google-tags',
  }
}
/** Null for a family without an entry, and before the tags are loaded. */
export function classifyFromGoogleTags(family: string): PartialFontClassification | null {
  const scores = tagIndex.get(normalizeFamily(family))
  return scores && tags ? classifyTagScores(scores, tags.vocabulary) : null
}

const classifications = new Map<string, FontClassification>()
export const getCachedClassification = (family: string): FontClassification | undefined =>
  classifications.get(normalizeFamily(family))

/** Only what lies on this computer: looking at a list of fonts must not download them. */
async function localFile(family: string): Promise<Uint8Array | null> {
  const name = findPostScriptNameForFamily(family)
  return (
    getRegisteredParsedFont(family)?.files[0] ??
    (await bundledFontFiles(family).catch(() => null))?.[0] ??
    (name ? await readLocalFontBytes(name) : null)
  )
}

export async function classifyFont(family: string): Promise<FontClassification> {
  const known = getCachedClassification(family)
  if (known) return known
  await ensureGoogleFontTags()
  const bytes = await localFile(family)
  const file = bytes && (await import('./fontFileClassifier.ts')).classifyFontFile(family, bytes)
  const classification = mergeFontClassifications(family, classifyFromGoogleTags(family), file)
  classifications.set(normalizeFamily(family), classification)
  return classification
}

export interface ClassifyOptions {
  concurrency?: number
  onProgress?: (done: number, total: number) => void
  signal?: AbortSignal
}
export async function classifyFonts(families: readonly string[], options: ClassifyOptions = {}): Promise<void> {
  const { concurrency = 4, onProgress, signal } = options
  const remaining = families.filter((family) => !getCachedClassification(family))
  if (!remaining.length) return onProgress?.(families.length, families.length)
  await ensureGoogleFontTags()
  let [next, done] = [0, 0]
  const work = async () => {
    while (next < remaining.length && !signal?.aborted) {
      const family = remaining[next++]!
      await classifyFont(family).catch((error: unknown) =>
        console.warn(`[fontClassifier] failed to classify "${family}":`, error),
      )
      onProgress?.(++done, remaining.length)
    }
  }
  await Promise.all(Array.from({ length: Math.min(concurrency, remaining.length) }, work))
}
