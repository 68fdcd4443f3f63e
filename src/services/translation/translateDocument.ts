import { parseChordProSong } from '../../content/songs/parseChordPro.ts'
import { hasLyrics } from '../../content/songs/song.ts'
import { songToChordProText } from '../../content/songs/writeChordPro.ts'
import type { EditorDocument, RichTextNode } from '../../model/records.ts'
import { withLyrics } from './translateVariantLayers.ts'
import { translateText } from './translationService.ts'

export type DocumentProgress = (current: number, total: number, message: string) => void
export const documentPacing = { pauseMs: 250 }

/** One after the other, as public services want it; words that come again are asked for once. */
async function translatePieces(
  pieces: readonly string[],
  from: string,
  to: string,
  doing: string,
  onProgress?: DocumentProgress,
) {
  const known = new Map<string, string>()
  for (const [at, piece] of pieces.entries()) {
    onProgress?.(at + 1, pieces.length, `${doing} ${at + 1} of ${pieces.length}...`)
    if (known.has(piece)) continue
    if (at) await new Promise((resolve) => setTimeout(resolve, documentPacing.pauseMs))
    const words = piece.trim()
    const { translated } = await translateText(words, to, from, { mode: 'reviewed' })
    // The blanks around a bold word would not come back.
    known.set(
      piece,
      piece.replace(words, () => translated.trim() || words),
    )
  }
  return known
}

const textNodes = (node: RichTextNode): RichTextNode[] =>
  node.type === 'codeBlock' ? [] : node.text?.trim() ? [node] : (node.content ?? []).flatMap(textNodes)

export async function translateDocumentText(
  tree: RichTextNode,
  from: string,
  to: string,
  onProgress?: DocumentProgress,
): Promise<RichTextNode> {
  const copy = structuredClone(tree)
  const nodes = textNodes(copy)
  const known = await translatePieces(
    nodes.map(({ text }) => text!),
    from,
    to,
    'Translating text',
    onProgress,
  )
  for (const node of nodes) node.text = known.get(node.text!)!
  return copy
}

export async function translateChordProLyrics(
  chart: string,
  from: string,
  to: string,
  onProgress?: DocumentProgress,
): Promise<string> {
  const song = parseChordProSong(chart)
  const lyrics = song.sections.flatMap(({ lines }) => lines.filter(hasLyrics).map((line) => line.lyrics))
  if (!lyrics.length) return chart
  const known = await translatePieces(lyrics, from, to, 'Translating lyric line', onProgress)
  const sections = song.sections.map((section) => ({
    ...section,
    lines: section.lines.map((line) => (hasLyrics(line) ? withLyrics(line, known.get(line.lyrics)!) : line)),
  }))
  return songToChordProText({ ...song, sections })
}

export async function translateDocumentRecord(
  document: EditorDocument,
  to: string,
  onProgress?: DocumentProgress,
): Promise<EditorDocument> {
  const { languageVariants: _others, primaryLanguage: from = 'en', chordProContent: chart, ...rest } = document
  if (from === to) return { ...document }
  if (chart) onProgress?.(0, 1, `Translating song lyrics to ${to}...`)
  return {
    ...rest,
    ...(chart && { chordProContent: await translateChordProLyrics(chart, from, to, onProgress) }),
    content: await translateDocumentText(document.content, from, to, chart ? undefined : onProgress),
    primaryLanguage: to,
    updatedAt: Date.now(),
  }
}
