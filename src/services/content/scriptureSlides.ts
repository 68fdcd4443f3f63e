import { roleSchemaFor } from '../../content/pour/roleSchemas.ts'
import { textBoxesOfRole } from '../../content/pour/roles.ts'
import { splitPassageIntoSlides, type PassageOptions } from '../../content/scripture/passageChunks.ts'
import { buildScriptureCredit, referenceLabel } from '../../content/scripture/passages.ts'
import type { StoreSlide } from '../projectFolder/model/records.ts'
import { pourSlide, type PourRequest, type PourResult } from './pourSlide.ts'
import { textEngine } from './textEngine.ts'

const longestName = 30

/** A passage in the scripture template, in every format of the target. All formats break where the primary one does. */
export async function buildScriptureSlides(
  passage: { reference: string; text: string; translation?: string | undefined },
  setting: Omit<PourRequest, 'role' | 'fields'>,
  options: PassageOptions & { mostSlides?: number | undefined } = {},
): Promise<PourResult> {
  const request = { ...setting, role: 'scripture', schema: { ...roleSchemaFor('scripture')!, streaming: false } }
  const empty = await pourSlide(request)
  const { layers, canvasSize } = Object.values(empty.slides[0]!.variants)[0]!
  const [box] = textBoxesOfRole(layers, 'body').toSorted((a, b) => b.width * b.height - a.width * a.height)
  const measuring = { measure: textEngine.measure, canvasHeight: canvasSize.height }
  const chunks = splitPassageIntoSlides(passage, box, { ...options, ...measuring }).slice(0, options.mostSlides)
  const slides: StoreSlide[] = []
  for (const [order, { text, verseRefs }] of chunks.entries()) {
    const credit = buildScriptureCredit(verseRefs, passage.translation)
    const fields = { text, reference: referenceLabel(verseRefs, passage.translation) }
    const [slide] = (await pourSlide({ ...request, fields, credits: credit ? [credit] : [] })).slides
    const opening = `Scripture: ${text.slice(0, longestName)}${text.length > longestName ? '...' : ''}`
    slides.push({ ...slide!, order, name: referenceLabel(verseRefs) || opening })
  }
  return { ...empty, slides }
}
