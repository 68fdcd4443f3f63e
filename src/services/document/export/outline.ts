import { parseChordProSong } from '../../../content/songs/parseChordPro.ts'
import type { Song } from '../../../content/songs/song.ts'
import type { RichTextNode } from '../../../model/records.ts'
import { plainTextOf } from '../documentScript.ts'

export interface FlatBlock {
  /** Of a heading; 0 for a paragraph. */
  level: number
  text: string
}
/** Words only: quotes and lists give their paragraphs, pictures nothing. */
export function flattenDocumentBlocks(node: RichTextNode): FlatBlock[] {
  if (node.type !== 'heading' && node.type !== 'paragraph') return (node.content ?? []).flatMap(flattenDocumentBlocks)
  const text = plainTextOf(node).trim()
  return text ? [{ level: node.type === 'heading' ? Number(node.attrs?.['level']) || 1 : 0, text }] : []
}

/** A heading with what stands under it. */
export function groupUnderHeadings(blocks: readonly FlatBlock[]): FlatBlock[][] {
  const groups: FlatBlock[][] = []
  for (const block of blocks) {
    if (block.level || !groups.length) groups.push([])
    groups.at(-1)!.push(block)
  }
  return groups
}

/** The words that are sung, without chords and empty lines. */
export const sungSections = ({ sections }: Song): { label: string; lines: string[] }[] =>
  sections
    .map(({ type, lines }) => ({ label: type, lines: lines.flatMap(({ lyrics }) => lyrics.trim() || []) }))
    .filter(({ label, lines }) => label || lines.length)

export const splitChordProSections = (text: string): ReturnType<typeof sungSections> =>
  sungSections(parseChordProSong(text))

/** What the exports that know no theme are made from. */
export interface ExportedWords {
  name: string
  createdAt: number
  updatedAt: number
  content: RichTextNode
  song?: Song | undefined
}
