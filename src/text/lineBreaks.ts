/** Scripts whose lines break between characters, and those that need a dictionary. */
const ideograph = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u
const unspaced = /[\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u
/** May not begin a line, or end one. */
const closing = /^[、。，．・：；？！)\]}」』】〉》〕）］｝ー々ぁぃぅぇぉっゃゅょァィゥェォッャュョ\p{M}]/u
const opening = /[([{「『【〈《〔（［｛]$/u

let wordSegmenter: Intl.Segmenter | undefined
let letterSegmenter: Intl.Segmenter | undefined

function pieces(word: string): string[] {
  if (unspaced.test(word)) wordSegmenter ??= new Intl.Segmenter(undefined, { granularity: 'word' })
  letterSegmenter ??= new Intl.Segmenter(undefined, { granularity: 'grapheme' })
  const segmenter = unspaced.test(word) ? wordSegmenter! : letterSegmenter
  return Array.from(segmenter.segment(word), ({ segment }) => segment)
}

/** The parts of a word between which a line may end: the word itself in scripts that put spaces between words. */
export function splitAtLineBreaks(word: string): string[] {
  if (!ideograph.test(word) && !unspaced.test(word)) return [word]
  const units: string[] = []
  for (const piece of pieces(word)) {
    const last = units.at(-1)
    const free = last && (ideograph.test(last.at(-1)!) || ideograph.test(piece) || unspaced.test(piece))
    if (last === undefined || (free && !closing.test(piece) && !opening.test(last))) units.push(piece)
    else units[units.length - 1] = last + piece
  }
  return units
}
