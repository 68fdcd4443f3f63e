import { withCurrentSongLines } from '../../content/songs/songSlides.ts'
import type { Layer, TextRecord } from '../../layers/layer.ts'
import { refitText } from '../../renderer/text/fitText.ts'
import { layoutFields, type SongLine } from '../../renderer/text/textLayout.ts'
import { resolveLocalizedText } from '../../text/resolveText.ts'
import { setTextValueLanguage } from '../../text/textLanguages.ts'
import type { TextValue } from '../../text/textValue.ts'
import type { TranslationMode } from './TranslationRegistry.ts'
import { translateText } from './translationService.ts'

interface Options {
  mode: TranslationMode
  onProgress?: (done: number, total: number) => void
  /** What one run has translated so far, so that no text is asked for twice. */
  known?: Map<string, string>
}
interface Languages {
  from: string
  to: string
}
const hasWords = (text: unknown): text is string => typeof text === 'string' && text.trim() !== ''
const linesOf = (text: TextRecord): SongLine[] => layoutFields(text).songLines ?? []

/** What the layer says by itself; nothing where its words come from elsewhere. */
function ownWords({ content }: TextRecord, { from, to }: Languages): string {
  if (typeof content === 'string') return content
  if (typeof content !== 'object' || content === null || !('literal' in content)) return ''
  const { values, locked } = content.literal as { values?: Record<string, string>; locked?: Record<string, boolean> }
  // Somebody wrote this translation by hand.
  if (locked?.[to] && values?.[to]) return ''
  return resolveLocalizedText(content, { activeLanguage: from, primaryLanguage: from })
}
const withWords = ({ content }: TextRecord, words: string, { from, to }: Languages): TextValue =>
  typeof content === 'string' ? words : setTextValueLanguage(content, to, words, { primaryLanguage: from })!

function countTexts({ type, text, excludeFromTranslation }: Layer, languages: Languages): number {
  if (type !== 'text' || !text || excludeFromTranslation) return 0
  const lines = linesOf(text)
  return lines.length
    ? lines.filter((line) => hasWords(line.lyrics)).length
    : Number(hasWords(ownWords(text, languages)))
}

/** Chords stay as far along their line as they were. */
export function withLyrics<Line extends Pick<SongLine, 'lyrics' | 'chords'>>(line: Line, lyrics: string): Line {
  const [before, after] = [line.lyrics!.length, lyrics.length]
  const chords = line.chords?.map((chord) => {
    const position = Math.round(((chord.position ?? 0) * after) / before)
    return { ...chord, position: Math.min(position, Math.max(0, after - 1)) }
  })
  return { ...line, lyrics, ...(chords && { chords }) }
}

async function translateRecord(
  text: TextRecord,
  languages: Languages,
  translate: (words: string) => Promise<string>,
): Promise<TextRecord> {
  const words = ownWords(text, languages)
  const lines = linesOf(text)
  if (!lines.length) return { ...text, content: withWords(text, await translate(words), languages) }
  const songLines: SongLine[] = []
  for (const line of lines)
    songLines.push(hasWords(line.lyrics) ? withLyrics(line, await translate(line.lyrics)) : line)
  const join = (all: SongLine[]) => all.map((line) => line.lyrics ?? '').join('\n')
  // The layer shows its content; the lines say where its chords are.
  const content = words === join(lines) ? withWords(text, join(songLines), languages) : text.content
  return { ...text, content, songLines }
}

/** The layers with their words in another language. Nothing comes back in part: a failure ends it all. */
export async function translateVariantLayers(
  layers: readonly Layer[],
  from: string,
  to: string,
  { mode, onProgress, known }: Options,
): Promise<Layer[]> {
  if (from === to) return layers.map((layer) => ({ ...layer }))
  const languages = { from, to }
  const current = layers.map(withCurrentSongLines)
  const total = current.reduce((count, layer) => count + countTexts(layer, languages), 0)
  let done = 0
  const translate = async (words: string) => {
    const translated = known?.get(`${from} ${words}`) ?? (await translateText(words, to, from, { mode })).translated
    known?.set(`${from} ${words}`, translated)
    onProgress?.(++done, total)
    return translated
  }
  const translated: Layer[] = []
  for (const layer of current) {
    const text = countTexts(layer, languages) ? await translateRecord(layer.text!, languages, translate) : layer.text
    translated.push({ ...layer, ...(text && { text }) })
  }
  return translated.map((layer) => refitText(layer, { activeLanguage: to, primaryLanguage: from }))
}
