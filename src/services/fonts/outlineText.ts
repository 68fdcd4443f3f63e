import { eachCommand, mapGlyphPath, type GlyphPath } from '../../text/glyphPath.ts'
import type { ParsedFont } from './parsedFont.ts'

/** A shaped text as one outline in font units, and how far it advances. */
export function outlineText(font: ParsedFont, text: string): { path: GlyphPath; advance: number } {
  const path: GlyphPath = { cmds: [], crds: [] }
  let advance = 0
  for (const glyph of font.shape(text)) {
    const [x, y] = [advance + glyph.dx, glyph.dy]
    eachCommand(
      mapGlyphPath(font.outline(glyph), (px, py) => [px + x, py + y]),
      (command, numbers) => {
        path.cmds.push(command)
        path.crds.push(...numbers)
      },
    )
    advance += glyph.advance
  }
  return { path, advance }
}
