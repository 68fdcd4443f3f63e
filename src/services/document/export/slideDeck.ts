import Deck from 'pptxgenjs'
import type { Song } from '../../../content/songs/song.ts'
import { withoutControls } from '../../../text/controlCharacters.ts'
import {
  flattenDocumentBlocks,
  groupUnderHeadings,
  sungSections,
  type ExportedWords,
  type FlatBlock,
} from './outline.ts'

const across = { x: 0.5, w: '90%' } as const
const titleLook = { ...across, fontSize: 36, bold: true, color: 'FFFFFF', align: 'center', valign: 'middle' } as const
const lowestStart = 6.5
const lettersInLine = 110

function addSlide(deck: Deck): Deck.Slide {
  const slide = deck.addSlide()
  slide.background = { color: '1a1a2e' }
  return slide
}

function addSongToSlideDeck(deck: Deck, name: string, song: Song): void {
  const title = addSlide(deck).addText(name || 'Untitled Song', { ...titleLook, y: 1.5, h: 1.5 })
  const { author } = song.metadata
  if (author)
    title.addText(author, { ...across, y: 3.2, h: 0.8, fontSize: 18, color: 'AAAAAA', align: 'center', valign: 'top' })
  for (const { label, lines } of sungSections(song)) {
    const slide = addSlide(deck)
    if (label)
      slide.addText(label, {
        ...across,
        y: 0.3,
        h: 0.6,
        fontSize: 14,
        bold: true,
        color: '888888',
        align: 'left',
        valign: 'bottom',
      })
    const look = { ...titleLook, bold: false, fontSize: 28, lineSpacingMultiple: 1.3 }
    if (lines.length) slide.addText(lines.join('\n'), { ...look, y: label ? 1 : 0.5, h: 4 })
  }
}

/** What doesn't fit goes on on the next slide. */
function addGroup(deck: Deck, group: readonly FlatBlock[]): void {
  let [slide, y] = [addSlide(deck), 0.5]
  for (const { level, text } of group) {
    const lineCount = text.split('\n').reduce((sum, line) => sum + Math.ceil(line.length / lettersInLine), 0)
    const extra = level ? 0 : 0.36 * (lineCount - 1)
    if (y > 0.5 && y + extra > lowestStart) [slide, y] = [addSlide(deck), 0.5]
    const look = level
      ? ({ h: 0.8, bold: true, color: 'FFFFFF', valign: 'bottom', fontSize: [32, 26][level - 1] ?? 22 } as const)
      : ({ h: 0.6 + extra, color: 'DDDDDD', valign: 'top', fontSize: 18, lineSpacingMultiple: 1.2 } as const)
    slide.addText(text, { ...across, y, align: 'left', ...look })
    y += level ? 1 : 0.7 + extra
  }
}

function addDocumentToSlideDeck(deck: Deck, { name, content }: Pick<ExportedWords, 'name' | 'content'>): void {
  addSlide(deck).addText(name || 'Untitled', { ...titleLook, y: 2, h: 2 })
  for (const group of groupUnderHeadings(flattenDocumentBlocks(content))) addGroup(deck, group)
}

/** White words on dark slides, made straight from the text. */
export async function exportDocumentAsSlideDeck(document: Pick<ExportedWords, 'name' | 'content' | 'song'>) {
  const { name, content, song } = JSON.parse(JSON.stringify(document), (_key, value: unknown) =>
    typeof value === 'string' ? withoutControls(value) : value,
  ) as typeof document
  const deck = new Deck()
  deck.layout = 'LAYOUT_WIDE'
  deck.title = name
  if (song) addSongToSlideDeck(deck, name, song)
  else addDocumentToSlideDeck(deck, { name, content })
  return (await deck.write({ outputType: 'blob' })) as Blob
}
