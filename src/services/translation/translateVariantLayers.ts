import type { Layer, TextRecord } from '../../layers/layer.ts'
import { refitText } from '../../renderer/text/fitText.ts'
import { layoutFields, type SongLine } from '../../renderer/text/textLayout.ts'
import type { TranslationMode } from './TranslationRegistry.ts'
import { translateText } from './translationService.ts'

interface Options {
  mode: TranslationMode
  onProgress?: (done: number, total: number) => void
}
const hasWords = (text: unknown): text is string => typeof text === 'string' && text.trim() !== ''
const linesOf = (text: TextRecord): SongLine[] => layoutFields(text).songLines ?? []

function countTexts({ type, text, excludeFromTranslation }: Layer): number {
  if (type !== 'text' || !text || excludeFromTranslation) return 0
  const lines = linesOf(text)
  return lines.length ? lines.filter((line) => hasWords(line.lyrics)).length : Number(hasWords(text.content))
}

/** Chords stay as far along their line as they were. */
function withLyrics(line: SongLine, lyrics: string): SongLine {
  const [before, after] = [line.lyrics!.length, lyrics.length]
  const chords = line.chords?.map((chord) => {
    const position = Math.round(((chord.position ?? 0) * after) / before)
    return { ...chord, position: Math.min(position, Math.max(0, after - 1)) }
  })
  return { ...line, lyrics, ...(chords && { chords }) }
}

async function translateRecord(text: TextRecord, translate: (words: string) => Promise<string>): Promise<TextRecord> {
  const lines = linesOf(text)
  if (!lines.length) return hasWords(text.content) ? { ...text, content: await translate(text.content) } : text
  const songLines: SongLine[] = []
  for (const line of lines)
    songLines.push(hasWords(line.lyrics) ? withLyrics(line, await translate(line.lyrics)) : line)
  const join = (all: SongLine[]) => all.map((line) => line.lyrics ?? '').join('\n')
  // The layer shows its content; the lines say where its chords are.
  const content = text.content === join(lines) ? join(songLines) : text.content
  return { ...text, content, songLines }
}

/** The layers with their words in another language. Nothing comes back in part: a failure ends it all. */
export async function translateVariantLayers(
  layers: readonly Layer[],
  from: string,
  to: string,
  { mode, onProgress }: Options,
): Promise<Layer[]> {
  if (from === to) return layers.map((layer) => ({ ...layer }))
  const total = layers.reduce((count, layer) => count + countTexts(layer), 0)
  let done = 0
  const translate = async (words: string) => {
    const { translated } = await translateText(words, to, from, { mode })
    onProgress?.(++done, total)
    return translated
  }
  const translated: Layer[] = []
  for (const layer of layers) {
    const text = countTexts(layer) ? await translateRecord(layer.text!, translate) : layer.text
    translated.push({ ...layer, ...(text && { text }) })
  }
  return translated.map(refitText)
}
