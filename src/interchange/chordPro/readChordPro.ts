import { parseChordProSong } from '../../content/songs/parseChordPro.ts'
import { createTextLayer } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import { readTextFile } from '../../services/document/import/readTextFile.ts'
import { findOrCreateSectionGroup } from '../../services/songs/sectionGroups.ts'
import type { SlideImportResult } from '../decks/slideImport.ts'

const canvasSize = { width: 1920, height: 1080 }
const look = { fontFamily: 'Arial', fontSize: 60, align: 'center', verticalAlign: 'middle', lineHeight: 1.4 } as const

function wordsLayer(name: string, words: string): Layer {
  const layer = createTextLayer(0, 0, words, [], '#ffffff')
  return { ...layer, ...canvasSize, name, text: { ...layer.text!, ...look, resize: 'fixed' } }
}

/** One slide for each section that has words. */
async function readChordPro(file: Blob): Promise<SlideImportResult> {
  const { metadata, sections } = parseChordProSong(await readTextFile(file))
  const slides: SlideImportResult['slides'] = []
  for (const { type, lines } of sections) {
    const words = lines
      .map(({ lyrics }) => lyrics)
      .join('\n')
      .trim()
    if (!words) continue
    const name = type || `Slide ${slides.length + 1}`
    slides.push({ name, canvasSize, layers: [wordsLayer(name, words)], groupId: await findOrCreateSectionGroup(type) })
  }
  const { key: musicKey, ccli, copyright, author } = metadata
  return { slides, assets: new Map(), context: { musicKey, ccli, copyright, author } }
}

export const ChordProImporter = {
  name: 'ChordPro',
  extensions: ['.cho', '.crd', '.chopro', '.chordpro'],
  import: readChordPro,
}
