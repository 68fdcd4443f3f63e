import type { BoxAdjust } from '../../../fills/fill.ts'
import type { Size } from '../../../layers/mask.ts'
import { colorOfRgb, parseHexColor, rgbOfHex, white } from '../colors.ts'
import { CocoaRtfBuilder, type RtfParagraph } from '../rtf/CocoaRtfBuilder.ts'
import {
  Capitalization,
  LineMaskStyle,
  LineStyle,
  ParagraphAlignment,
  VerticalAlignment,
} from '../schema/enumerations.ts'
import type { Draft } from '../schema/fields.ts'
import type { Shadow } from '../schema/shared.ts'
import { Graphics_Element } from '../schema/slides.ts'
import type { Graphics_Text_Attributes, TextLineMask } from '../schema/text.ts'
import type { Chord, ProPresenterTextLayer } from './buildInput.ts'
import { gradientOf, rectangleElement, toProPresenterFill } from './elements.ts'

/** What most fonts give a line by themselves, as a multiple of their size. */
const naturalLineHeight = 1.2
const lineMaskStyles: Record<string, number> = {
  lines: LineMaskStyle.LINE_MASK_STYLE_LINE_WIDTH,
  content: LineMaskStyle.LINE_MASK_STYLE_LINE_WIDTH,
  'lines-uniform': LineMaskStyle.LINE_MASK_STYLE_MAX_LINE_WIDTH,
  'lines-full': LineMaskStyle.LINE_MASK_STYLE_FULL_WIDTH,
}
const alignments: Record<string, number> = {
  center: ParagraphAlignment.ALIGNMENT_CENTER,
  right: ParagraphAlignment.ALIGNMENT_RIGHT,
  justify: ParagraphAlignment.ALIGNMENT_JUSTIFIED,
}
const verticalAlignments: Record<string, number> = {
  middle: VerticalAlignment.VERTICAL_ALIGNMENT_MIDDLE,
  center: VerticalAlignment.VERTICAL_ALIGNMENT_MIDDLE,
  bottom: VerticalAlignment.VERTICAL_ALIGNMENT_BOTTOM,
}
const capitalizations: Record<string, number> = {
  uppercase: Capitalization.CAPITALIZATION_ALL_CAPS,
  capitalize: Capitalization.CAPITALIZATION_START_CASE,
}

export const isBoldWeight = (weight: string | number | undefined): boolean =>
  Number(weight) >= 600 || /bold/i.test(String(weight))

const toLineFillMask = (scope = 'box', { padX, padY, offsetX, offsetY }: BoxAdjust = {}): Draft<TextLineMask> => ({
  enabled: Object.hasOwn(lineMaskStyles, scope),
  maskStyle: lineMaskStyles[scope],
  widthOffset: padX,
  heightOffset: padY,
  horizontalOffset: offsetX,
  verticalOffset: offsetY,
})

const chordAttribute = ({ chord, position }: Chord) => ({ chord, range: { start: position, end: position + 1 } })

function styleOf(layer: ProPresenterTextLayer) {
  const { fontSize = 42, fontFamily = 'Helvetica', lineHeight, effects: { stroke } = {} } = layer
  const outline = stroke?.enabled
    ? { color: rgbOfHex(stroke.color) ?? white, width: (100 * stroke.size) / fontSize }
    : undefined
  const paragraph: RtfParagraph = {
    alignment: layer.alignment,
    spaceAfter: layer.paragraphSpacing,
    letterSpacing: layer.letterSpacing,
    lineHeightMultiple: lineHeight ? lineHeight / naturalLineHeight : 1,
    outline,
  }
  const letters = { bold: isBoldWeight(layer.fontWeight), italic: layer.fontStyle === 'italic' }
  const { underline, strikethrough, color = white } = layer
  return { ...paragraph, ...letters, ...color, fontFamily, fontSize, underline, strikethrough }
}
type Style = ReturnType<typeof styleOf>

function rtfOf({ text, runs, listStyle }: ProPresenterTextLayer, style: Style): string {
  const builder = new CocoaRtfBuilder()
  if (listStyle?.enabled) return builder.generateBulletRtf(text.split('\n'), style, listStyle)
  const segments = (runs?.length ? runs : [{ text }]).map((run) => ({ ...style, ...run, ...rgbOfHex(run.color) }))
  return builder.generateRtfForSegments(segments, style)
}

function attributesOf(layer: ProPresenterTextLayer, style: Style): Draft<Graphics_Text_Attributes> {
  const { fontFamily: family, fontSize: size, bold, italic, outline } = style
  const { textFill } = layer
  const line = { style: LineStyle.STYLE_SINGLE }
  return {
    font: { name: family, family, size, bold, italic },
    capitalization: capitalizations[layer.textTransform ?? ''],
    ...(textFill?.type === 'gradient'
      ? { textGradientFill: { gradient: gradientOf(textFill.gradient) } }
      : { textSolidFill: { ...colorOfRgb(style), alpha: textFill?.opacity ?? 1 } }),
    underlineStyle: style.underline ? line : null,
    strikethroughStyle: style.strikethrough ? line : null,
    paragraphStyle: {
      alignment: alignments[layer.alignment ?? ''],
      lineHeightMultiple: style.lineHeightMultiple,
      paragraphSpacing: layer.paragraphSpacing,
    },
    kerning: layer.letterSpacing,
    ...(outline && { strokeWidth: -outline.width, strokeColor: colorOfRgb(outline.color) }),
    customAttributes: layer.chords?.map(chordAttribute),
  }
}

function shadowOf({ effects }: ProPresenterTextLayer): Draft<Shadow> | undefined {
  if (!effects?.dropShadow?.enabled) return undefined
  const { angle, distance, size, color, opacity } = effects.dropShadow
  return { enable: true, angle, offset: distance, radius: size, color: parseHexColor(color), opacity: opacity / 100 }
}

/** A text without a box of its own fills the slide. */
export function textElement(layer: ProPresenterTextLayer, slide: Size): Graphics_Element {
  const { x = 0, y = 0, width = slide.width, height = slide.height, rotation = 0 } = layer
  const style = styleOf(layer)
  return Graphics_Element.create({
    ...rectangleElement(layer.name || layer.role || 'Text', { x, y, width, height, rotation }),
    opacity: layer.opacity ?? 1,
    fill: toProPresenterFill(layer.backgroundFill),
    textLineMask: toLineFillMask(layer.backgroundScope, layer.backgroundAdjust),
    text: {
      rtfData: new TextEncoder().encode(rtfOf(layer, style)),
      attributes: attributesOf(layer, style),
      shadow: shadowOf(layer),
      verticalAlignment: verticalAlignments[layer.verticalAlign ?? ''],
      margins: layer.inset,
    },
  })
}
