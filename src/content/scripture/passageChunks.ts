import type { Layer } from '../../layers/layer.ts'
import { packVersesIntoChunks } from '../pour/flowText.ts'
import { describeTextSlot, type Measurer } from '../pour/textSlots.ts'
import { raisedNumber, splitPassageVerses } from './passages.ts'

/** What one slide shows of a passage. */
export interface PassageChunk {
  text: string
  verseRefs: string[]
}
export interface PassageOptions {
  perVerse?: boolean | undefined
  /** On unless false. */
  verseNumbers?: boolean | undefined
  /** The share of the box that whole verses may fill. */
  packThreshold?: number
}

/** As many whole verses as the template's box holds, or each by itself; a verse too long for it goes on. */
export function splitPassageIntoSlides(
  { reference, text }: { reference: string; text: string },
  box: Layer | undefined,
  options: PassageOptions & { measure: Measurer; canvasHeight?: number },
): PassageChunk[] {
  const { perVerse, verseNumbers = true, measure } = options
  const verses = splitPassageVerses(reference, text).map(({ ref, number, text: words }) => ({
    ref,
    // A number at the end of a line would belong to no words.
    text: verseNumbers && number !== undefined ? `${raisedNumber(number)}\u00a0${words}` : words,
  }))
  const runs = perVerse ? verses.map((verse) => [verse]) : [verses].filter((run) => run.length)
  return runs.flatMap((run) => {
    const whole = { text: run.map((verse) => verse.text).join(' '), verseRefs: run.map(({ ref }) => ref) }
    if (!box) return whole
    const block = { text: whole.text, structure: { verses: run } }
    const packed = packVersesIntoChunks(block, describeTextSlot(box, 'scripture'), measure, options)
    return packed.map((chunk) => ({ text: chunk.text, verseRefs: chunk.meta.verseRefs }))
  })
}
