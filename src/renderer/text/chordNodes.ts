import { Container } from 'pixi.js'
import type { Fill } from '../../fills/fill.ts'
import { cssFontShorthand, withFontSettings } from '../../services/fonts/canvasFont.ts'
import type { BuildContext } from '../engine/types.ts'
import { resolveColor } from '../resolveColor.ts'
import { addFilters, buildOverlayFilters } from '../styles/layerStyles.ts'
import { placeChordGlyphs } from './chordPlacement.ts'
import { buildMixedRunFillSprite } from './glyphPaint.ts'
import { measureLineWidth, measureRunMetrics, type MeasureStyle } from './measureText.ts'
import { layoutFields, type TextLayer, type TextLayout } from './textLayout.ts'

interface ChordLook {
  show?: boolean
  sizeScale?: number
  fontWeight?: number | string
  fontFamily?: string
  fills?: Fill[]
  colorRef?: unknown
}

const plainFill = (fills: readonly Fill[] | undefined): Fill | undefined =>
  fills?.find((fill) => fill.visible && fill.type === 'color' && fill.color)

function chordColor(ctx: BuildContext, text: TextLayer['text'], look: ChordLook): string {
  const [own, letters] = [plainFill(look.fills), plainFill(text.fills)]
  const literal = letters?.color ?? '#ffffff'
  if (look.colorRef) return resolveColor(ctx, look.colorRef, own?.color ?? literal)
  if (own) return resolveColor(ctx, own.colorRef, own.color!)
  return resolveColor(ctx, text['colorRef'] ?? letters?.colorRef, literal)
}

/** Chord names in the band above the words that they belong to. */
export function appendChordGlyphs(ctx: BuildContext, layer: TextLayer, layout: TextLayout, parent: Container): void {
  const { text } = layer
  const { chordDisplay, songLines, features, axes } = layoutFields(text)
  const look = (chordDisplay ?? {}) as ChordLook
  if (look.show !== true || !(layout.chordBand > 0) || !songLines?.length) return
  const font: MeasureStyle = {
    family: look.fontFamily || text.fontFamily,
    size: layout.fontSize * Math.min(1.5, Math.max(0.2, look.sizeScale ?? 0.6)),
    weight: look.fontWeight ?? text.fontWeight ?? 'bold',
    letterSpacing: 0,
    features,
    axes,
  }
  const glyphs = placeChordGlyphs(layout, layer, text.content as string, songLines, measureLineWidth, font)
  if (!glyphs.length) return
  const { ascent, descent } = measureRunMetrics(font)
  const color = chordColor(ctx, text, look)
  const css = cssFontShorthand(withFontSettings(font, features, axes))
  const node = new Container({ label: `text-chords-${layer.id}` })
  for (const { id, chord, x, y } of glyphs) {
    // At the bottom of the band, close to the words.
    const origin = { x, y: y + Math.max(0, layout.chordBand - ascent - descent) }
    const segment = { text: chord, x: 0, baseline: ascent, font: css, fontSize: font.size }
    const [boxWidth, boxHeight] = [measureLineWidth(chord, font), ascent + descent]
    const sheet = { segments: [segment], boxWidth, boxHeight, padding: Math.ceil(font.size * 0.2), origin }
    const sprite = buildMixedRunFillSprite(ctx, sheet, color)
    sprite.label = `chord-${id}`
    node.addChild(sprite)
  }
  addFilters(node, buildOverlayFilters(ctx, layer))
  parent.addChild(node)
}
