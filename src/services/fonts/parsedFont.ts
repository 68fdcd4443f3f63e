import { Blob as FontBlob, Buffer as ShapeBuffer, Direction, Face, Feature, Font, Variation, shape } from 'harfbuzzjs'
import { visualOrder } from '../../text/bidi.ts'
import type { GlyphPath } from '../../text/glyphPath.ts'
import { itemize, type TextItem } from './itemize.ts'
import { tableReader, toSfnt } from './sfnt.ts'

/** In font units. */
export interface ShapedGlyph {
  part: number
  id: number
  /** Index of its first character. */
  cluster: number
  advance: number
  dx: number
  dy: number
}
export interface ShapeSettings {
  features?: Record<string, number>
  axes?: Record<string, number>
}
export interface ParsedFont {
  family: string
  subfamily: string
  unitsPerEm: number
  weight: number
  isItalic: boolean
  /** The range of a variable font. */
  weightRange: [number, number] | null
  /** In font units; `descender` is negative below the baseline. */
  ascender: number
  descender: number
  lineGap: number
  capHeight: number
  xHeight: number
  /** One file, or several that share the characters of the face among them. */
  files: readonly Uint8Array[]
  covers(codePoint: number): boolean
  /** In the order in which they stand on the line. */
  shape(text: string, settings?: ShapeSettings): ShapedGlyph[]
  /** y grows upwards. */
  outline(glyph: Pick<ShapedGlyph, 'part' | 'id'>): GlyphPath
  table(tag: string): Uint8Array | undefined
}

interface Part {
  face: Face
  font: Font
  characters: Set<number>
  outlines: Map<number, GlyphPath>
}
const buffer = new ShapeBuffer()
const nameOf = (face: Face, preferred: number, plain: number): string => {
  const names = face.listNames()
  for (const id of [preferred, plain]) {
    const name =
      names.find((one) => one.nameId === id && one.language.startsWith('en')) ?? names.find((one) => one.nameId === id)
    if (name) return face.getName(id, name.language)
  }
  return ''
}

/** A copy: the shaper's memory moves when it grows, and what points into it is gone then. */
const readTable = (face: Face, tag: string): Uint8Array | undefined => face.referenceTable(tag)?.slice()

function readMetrics(face: Face) {
  const [os2, hhea] = [tableReader(readTable(face, 'OS/2')), tableReader(readTable(face, 'hhea'))]
  const hasOs2 = os2.length > 0
  return {
    ascender: os2.int16(68) ?? hhea.int16(4) ?? 0,
    descender: os2.int16(70) ?? hhea.int16(6) ?? 0,
    lineGap: (hasOs2 ? os2.int16(72) : hhea.int16(8)) ?? 0,
    xHeight: os2.int16(86) ?? 0,
    capHeight: os2.int16(88) ?? 0,
    weight: os2.uint16(4) || 400,
    isItalic: ((os2.uint16(62) ?? 0) & 1) === 1 || ((tableReader(readTable(face, 'head')).uint16(44) ?? 0) & 2) === 2,
  }
}

function openPart(file: Uint8Array): Part | null {
  const face = new Face(new FontBlob(toSfnt(file)), 0)
  const characters = new Set(face.collectUnicodes())
  // The parser takes any bytes and answers an empty face for what is no font.
  if (!characters.size || !face.referenceTable('head')) return null
  return { face, font: new Font(face), characters, outlines: new Map() }
}

function shapeItem(item: TextItem, { font }: Part, features: Feature[]): ShapedGlyph[] {
  buffer.clearContents()
  buffer.addText(item.text)
  buffer.setDirection(item.level % 2 ? Direction.RTL : Direction.LTR)
  buffer.guessSegmentProperties()
  shape(font, buffer, features)
  return buffer.getGlyphInfosAndPositions().map((glyph) => ({
    part: item.part,
    id: glyph.codepoint,
    cluster: item.start + glyph.cluster,
    advance: glyph.xAdvance ?? 0,
    dx: glyph.xOffset ?? 0,
    dy: glyph.yOffset ?? 0,
  }))
}

function readOutline({ font }: Part, id: number): GlyphPath {
  const path: GlyphPath = { cmds: [], crds: [] }
  for (const { type, values } of font.glyphToJson(id)) {
    path.cmds.push(type)
    path.crds.push(...values)
  }
  return path
}

/** Null when the bytes are no font. Of a collection, the first face. */
export function parseFont(file: Uint8Array | readonly Uint8Array[]): ParsedFont | null {
  const files = file instanceof Uint8Array ? [file] : file
  const parts = files.map(openPart).filter((part) => part !== null)
  const first = parts[0]
  if (!first) return null
  const { face } = first
  const axis = face.getAxisInfos()['wght']
  const partOf = (codePoint: number) => parts.findIndex((part) => part.characters.has(codePoint))
  return {
    family: nameOf(face, 16, 1),
    subfamily: nameOf(face, 17, 2),
    unitsPerEm: face.upem,
    ...readMetrics(face),
    weightRange: axis ? [axis.min, axis.max] : null,
    files,
    covers: (codePoint) => partOf(codePoint) !== -1,
    shape(text, { features = {}, axes = {} } = {}) {
      const wanted = Object.entries(features).map(([tag, value]) => new Feature(tag, value))
      const variations = Object.entries(axes).map(([tag, value]) => new Variation(tag, value))
      if (variations.length) for (const part of parts) part.font.setVariations(variations)
      try {
        const items = visualOrder(itemize(text, partOf))
        return items.flatMap((item) => shapeItem(item, parts[item.part]!, wanted))
      } finally {
        if (variations.length) for (const part of parts) part.font.setVariations([])
      }
    },
    outline({ part: index, id }) {
      const part = parts[index]!
      let path = part.outlines.get(id)
      if (!path) part.outlines.set(id, (path = readOutline(part, id)))
      return path
    },
    table: (tag) => readTable(face, tag),
  }
}
