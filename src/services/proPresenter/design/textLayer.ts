import type { Fill } from '../../../fills/fill.ts'
import { resolveColorRef, resolveValueRef, type ResolverContext } from '../../../fills/resolveValue.ts'
import { normalizeBoxFill } from '../../../layers/boxPaint.ts'
import { resolveFillColorRefs } from '../../../layers/fillLists.ts'
import type { Layer, TextRecord } from '../../../layers/layer.ts'
import { resolveStrokePaint, type ResolveColor } from '../../../renderer/geometry/strokeSpec.ts'
import { baseTextColor, glyphFills } from '../../../renderer/text/textColors.ts'
import { getEffectiveFontSize, textDecorationOf } from '../../../renderer/text/textLayout.ts'
import {
  applyListMarkersAndCase,
  applyListMarkersAndCaseToContent,
  type ListAndCase,
} from '../../../text/listsAndCase.ts'
import { resolveLocalizedText } from '../../../text/resolveText.ts'
import type { StructuredText, TextStyle } from '../../../text/textValue.ts'
import type { ShadowEntry } from '../../../model/layerShadows.ts'
import { mirrorAngle, rgbOfHex } from '../colors.ts'
import { songChordsOf } from '../songChords.ts'
import type { Box, ProPresenterTextLayer, TextEffects, TextFill, TextRun } from '../writing/buildInput.ts'
import { isBoldWeight } from '../writing/textElement.ts'
import { enabledShadows, isOnGlyphs, nativeTextStackStroke } from './analyzeLayer.ts'

type RunStyle = Omit<TextRun, 'text'>

const textTransformOf: Record<string, string> = {
  upper: 'uppercase',
  lower: 'lowercase',
  title: 'capitalize',
  capitalize: 'capitalize',
  none: 'none',
}
const firstFamily = (families: string) => families.split(',')[0]!.replace(/["']/g, '').trim()

function resolveExportText(text: TextRecord, values: ResolverContext): string {
  const bound = (text['dataBinding'] as { resolvedValue?: string } | undefined)?.resolvedValue
  const live = typeof text.content === 'object' ? resolveValueRef(text.content, values) : null
  if (bound !== undefined || typeof live === 'string') return bound ?? (live as string)
  return resolveLocalizedText(text.content, { ...values, activeLanguage: values.activeLanguage ?? '' })
}

function runStyleFromTextStyle(style: TextStyle = {}, scale: number): RunStyle {
  const { fontFamily, fontSize, fill, fontWeight, fontStyle } = style
  return {
    ...(fontFamily && { fontFamily: firstFamily(fontFamily) }),
    ...(fontSize !== undefined && fontSize > 0 && { fontSize: fontSize * scale }),
    ...(fill && { color: fill }),
    ...(fontWeight !== undefined && { bold: isBoldWeight(fontWeight) }),
    ...(fontStyle && { italic: fontStyle.toLowerCase() === 'italic' }),
    ...textDecorationOf(style.textDecoration),
  }
}

/** None for a text in one style. */
function buildTextRuns({ content, lines }: StructuredText, scale: number): TextRun[] | undefined {
  const styles = Array.from({ length: content.length }, (): RunStyle => ({}))
  const apply = (from: number, to: number, style: TextStyle | undefined) => {
    for (const held of styles.slice(Math.max(0, from), to)) Object.assign(held, runStyleFromTextStyle(style, scale))
  }
  for (const line of lines) {
    apply(line.startIndex, line.endIndex, line.style)
    for (const word of line.words) {
      apply(word.startIndex, word.endIndex, word.style)
      for (const { index, char, style } of word.characters ?? []) apply(index, index + char.length, style)
    }
  }
  const keys = styles.map((style) => JSON.stringify(style, Object.keys(style).toSorted()))
  if (keys.every((key) => key === '{}')) return undefined
  const starts = [...keys.keys()].filter((at) => keys[at] !== keys[at - 1])
  return starts.map((start, at) => ({ ...styles[start], text: content.slice(start, starts[at + 1]) }))
}

function glyphTextFill(fills: readonly Fill[], color: string): TextFill {
  const [fill] = glyphFills(fills)
  if (fill?.type === 'gradient' && fill.gradient) return { type: 'gradient', gradient: fill.gradient }
  return { type: 'color', color, opacity: fill?.opacity ?? 1 }
}

function dropShadowOf(shadow: ShadowEntry, resolveColor: ResolveColor): TextEffects['dropShadow'] {
  const { offsetX = 0, offsetY = 0, color = '#000000', blur = 5, opacity = 0.5 } = shadow
  const isPolar = shadow.angle !== undefined || shadow.distance !== undefined
  return {
    enabled: true,
    angle: mirrorAngle(isPolar ? (shadow.angle ?? 0) : (Math.atan2(offsetY, offsetX) * 180) / Math.PI),
    distance: isPolar ? (shadow.distance ?? 0) : Math.hypot(offsetX, offsetY),
    size: blur,
    opacity: opacity * 100,
    color: resolveColor(shadow.colorRef, color),
  }
}

function outlineOf(layer: Layer, resolveColor: ResolveColor): TextEffects['stroke'] {
  const stroke = nativeTextStackStroke(layer)
  if (stroke) {
    const { color, opacity } = resolveStrokePaint(stroke, resolveColor)
    return {
      enabled: true,
      size: stroke.width,
      color,
      opacity: (stroke.opacity ?? 1) * opacity * 100,
      position: 'center',
    }
  }
  const { strokeEnabled, stroke: color = '#ffffff', strokeWidth: size = 2, strokeOpacity = 1 } = layer.effects ?? {}
  return strokeEnabled ? { enabled: true, size, color, opacity: strokeOpacity * 100, position: 'outside' } : undefined
}

export function buildEffects(layer: Layer, resolveColor: ResolveColor): TextEffects {
  const shadow = enabledShadows(layer).find((one) => isOnGlyphs(one) && !one.inner)
  return { stroke: outlineOf(layer, resolveColor), dropShadow: shadow && dropShadowOf(shadow, resolveColor) }
}

function paintOf(text: TextRecord, resolveColor: ResolveColor): Partial<ProPresenterTextLayer> {
  const fills = resolveFillColorRefs(text.fills ?? [], resolveColor)
  const color = baseTextColor(fills, resolveColor)
  const box = fills.find((fill) => fill.visible && !isOnGlyphs(fill))
  const boxFill = normalizeBoxFill(box)
  return {
    color: rgbOfHex(color),
    textFill: glyphTextFill(fills, color),
    backgroundFill: boxFill ? { ...boxFill, opacity: box?.opacity } : undefined,
    backgroundScope: box?.scope ?? text.backgroundScope,
    backgroundAdjust: box?.adjust ?? text.backgroundAdjust,
  }
}

/** Where a layer is seen on the slide, through the frames and groups that hold it. */
export interface Placement {
  box: Box
  scale: number
  opacity: number
}

/** The text as it is shown, reduced to what ProPresenter's texts hold. None for a text without words. */
export function toProPresenterTextLayer(
  layer: Layer,
  { box, scale, opacity }: Placement,
  values: ResolverContext,
): ProPresenterTextLayer | undefined {
  const { text } = layer
  const stored = text && resolveExportText(text, values)
  if (!stored) return undefined
  const resolveColor: ResolveColor = (reference, literal) => resolveColorRef(reference, literal, values)
  const looks = text as ListAndCase
  const structured =
    text.structuredText?.content === stored ? applyListMarkersAndCase(text.structuredText, looks) : null
  const shown = applyListMarkersAndCaseToContent(stored, looks)
  return {
    ...box,
    text: shown,
    chords: songChordsOf(text, shown),
    runs: structured ? buildTextRuns(structured, scale) : undefined,
    name: layer.name,
    role: layer.role ?? layer.inferredRole,
    opacity,
    fontFamily: firstFamily(text.fontFamily),
    fontSize: getEffectiveFontSize(text) * scale,
    fontWeight: text.fontWeight ?? 'normal',
    fontStyle: text.fontStyle ?? 'normal',
    alignment: text.align || 'left',
    verticalAlign: text.verticalAlign === 'justify' ? 'top' : (text.verticalAlign ?? 'top'),
    lineHeight: text.lineHeight,
    paragraphSpacing: text.paragraphSpacing,
    letterSpacing: (text.letterSpacing ?? 0) * scale,
    textTransform: textTransformOf[looks.textCase ?? ''],
    inset: text['inset'] as ProPresenterTextLayer['inset'],
    effects: buildEffects(layer, resolveColor),
    ...textDecorationOf(text.textDecoration),
    ...paintOf(text, resolveColor),
  }
}
