import type { ResolverContext } from '../../../fills/resolveValue.ts'
import type { Rect } from '../../../geometry/transform.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { ListStyle } from '../../../text/listsAndCase.ts'
import { hexOfRgb, white } from '../colors.ts'
import { analyzeLayer, textNeedsGeometryFlatten, type ExportMode } from './analyzeLayer.ts'
import { buildEffects, toProPresenterTextLayer } from './textLayer.ts'

type TextContent = NonNullable<ReturnType<typeof buildTextContent>>

/** The words and their look, in the terms of the export manifest. Undefined for a layer without words. */
export function buildTextContent(layer: Layer, values: ResolverContext = {}) {
  const shown = toProPresenterTextLayer(layer, { box: layer, scale: 1, opacity: layer.opacity }, values)
  if (!shown) return undefined
  const { text, fontFamily: family, fontSize: size = 0, fontWeight: weight, fontStyle: style, color = white } = shown
  const { alignment, lineHeight, textTransform, letterSpacing = 0, verticalAlign, textFill, backgroundFill } = shown
  const lines = [shown.underline && 'underline', shown.strikethrough && 'line-through'].filter(Boolean)
  return {
    text,
    font: { family, size, weight, style },
    color: { hex: hexOfRgb(color) },
    alignment,
    lineHeight,
    textTransform,
    letterSpacing,
    verticalAlign,
    textFill,
    backgroundFill,
    textDecoration: lines.join(' ') || 'none',
    backgroundColor: backgroundFill?.type === 'color' ? backgroundFill.color : undefined,
    backgroundCornerRadius: layer.text!['backgroundCornerRadius'] as number | undefined,
    listStyle: layer.text!['listStyle'] as ListStyle | undefined,
    runs: shown.runs,
  }
}

/** There the space between letters is a share of the size of the font. */
export function buildAttributes(content: TextContent) {
  const { font, color, alignment, lineHeight, textDecoration, textTransform, listStyle, textFill } = content
  const letterSpacing = font.size > 0 ? content.letterSpacing / font.size : 0
  const formatting = { letterSpacing, textDecoration, textTransform, lineHeight, listStyle }
  return { font, color, alignment, lineHeight, formatting, textFill }
}

/** A layer by itself, whatever holds it on its slide. */
export function convertLayer(layer: Layer, { mode }: { mode: ExportMode }, values: ResolverContext = {}) {
  const { id, name, type, visible, zIndex, rotation, x, y, width, height } = layer
  const bounds: Rect = { x, y, width, height }
  const content = buildTextContent(layer, values)
  const isBent = type === 'text' && mode !== 'non-editable' && textNeedsGeometryFlatten(layer)
  return {
    id,
    name,
    type,
    visible,
    zIndex,
    rotation,
    role: layer.role ?? layer.inferredRole,
    ...bounds,
    bounds,
    position: { x, y },
    size: { width, height },
    ...(content && { content, attributes: buildAttributes(content), verticalAlign: content.verticalAlign }),
    effects: buildEffects(layer, (_reference, literal) => literal),
    needsBaking: analyzeLayer(layer, mode).needsBaking,
    opacity: layer.opacity,
    ...(isBent && { geometryFlattenSource: layer }),
  }
}
export type ProPresenterExportLayer = ReturnType<typeof convertLayer>

export function convertLayerToManifest(layer: ProPresenterExportLayer) {
  const { id, name, type, zIndex, bounds, visible, opacity, rotation, content, effects, ...own } = layer
  const { attributes, verticalAlign } = own
  const shared = { id, name, type, zIndex, bounds, visible, opacity, rotation, content, effects }
  return { ...shared, ...(attributes && { attributes, verticalAlign }) }
}
