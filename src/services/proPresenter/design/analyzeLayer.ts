import type { Stroke } from '../../../fills/fill.ts'
import { adjustmentRowsOf } from '../../../layers/adjustments.ts'
import type { Layer } from '../../../layers/layer.ts'
import { isStrokeShown, resolveShadowPaintEffect } from '../../../renderer/geometry/strokeSpec.ts'
import { glyphFills } from '../../../renderer/text/textColors.ts'
import { warpOf } from '../../../renderer/text/textWarp.ts'
import type { ShadowEntry } from '../../../model/layerShadows.ts'

/** What stays editable in ProPresenter: nothing, the texts, or texts and pictures. */
export type ExportMode = 'non-editable' | 'editable-text' | 'editable'
export interface LayerAnalysis {
  needsBaking: boolean
  reasons: string[]
}

const bakedBlendModes = new Set(['overlay', 'soft-light', 'hard-light', 'difference', 'exclusion'])

export const isOnGlyphs = ({ scope = 'glyph' }: { scope?: string }): boolean => scope === 'glyph'
const shownStrokes = (strokes: readonly Stroke[] = []) => strokes.filter(isStrokeShown)
export const enabledShadows = ({ effects }: Layer): ShadowEntry[] =>
  ((effects?.['shadows'] ?? []) as ShadowEntry[]).filter((shadow) => shadow.enabled)
const holding = (reasons: [isSo: unknown, reason: string][]) =>
  reasons.flatMap(([isSo, reason]) => (isSo ? [reason] : []))

function strokeReasons({ text }: Layer): string[] {
  const strokes = shownStrokes(text?.strokes)
  const only = strokes.length === 1 ? strokes[0] : undefined
  return holding([
    [!strokes.every(isOnGlyphs), 'Box-scoped text stroke requires baking (no PP equivalent)'],
    [strokes.length > 1, 'Multiple text strokes require baking (PP supports one)'],
    [only?.placement === 'behind', 'Behind-placed text stroke requires baking'],
    [only?.distance, 'Displaced text stroke requires baking'],
  ])
}

/** The one stroke that ProPresenter can draw itself. */
export const nativeTextStackStroke = (layer: Layer): Stroke | undefined =>
  strokeReasons(layer).length ? undefined : shownStrokes(layer.text?.strokes)[0]

function shadowReasons(layer: Layer): string[] {
  const shadows = enabledShadows(layer)
  const isStyled = (shadow: ShadowEntry) =>
    (shadow['transform'] as { kind?: string } | undefined)?.kind === 'long' || resolveShadowPaintEffect(shadow)
  return holding([
    [!shadows.every(isOnGlyphs), 'Box-side drop shadow requires baking (no PP equivalent)'],
    [shadows.filter(isOnGlyphs).length > 1, 'Multiple drop shadows require baking (PP supports one)'],
    [shadows.some(isStyled), 'Styled drop shadow (3D/striped/halftone) requires baking (no PP equivalent)'],
  ])
}

/** ProPresenter has one colour or gradient for the letters and one for the box behind them. */
function fillReasons({ text }: Layer): string[] {
  const fills = (text?.fills ?? []).filter(({ visible }) => visible)
  const onLetters = glyphFills(fills).length
  return holding([
    [onLetters > 1 || fills.length - onLetters > 1, 'Multiple text fills require baking'],
    [fills.some(({ type }) => type !== 'color' && type !== 'gradient'), 'Media and effect fills require baking'],
  ])
}

export const hasGroupStack = (layer: Layer): boolean =>
  layer.type === 'group' &&
  [
    ...shownStrokes(layer.group?.strokes),
    ...(layer.fills ?? []).filter(({ visible }) => visible),
    ...enabledShadows(layer),
  ].length > 0

function reasonsOf(layer: Layer, mode: ExportMode): string[] {
  if (mode === 'non-editable') return ['Non-editable mode - all layers baked']
  if (mode === 'editable-text' && layer.type !== 'text') return ['Editable-text mode - non-text layer']
  const { blendMode = '', masks, effects, image } = layer
  const removal = image?.['backgroundRemoval'] as { enabled?: boolean } | undefined
  return [
    ...fillReasons(layer),
    ...holding([
      [bakedBlendModes.has(blendMode.toLowerCase()), `Blend mode "${blendMode}" requires baking`],
      [masks?.length, 'Layer masks require baking'],
      [
        effects?.strokeEnabled && effects['strokeDistance'],
        'Displaced stroke (strokeAngle/strokeDistance) requires baking',
      ],
    ]),
    ...strokeReasons(layer),
    ...shadowReasons(layer),
    ...holding([
      [hasGroupStack(layer), 'Group-level stack (union fills/strokes/shadows) requires baking (no PP equivalent)'],
      [adjustmentRowsOf(layer).length, 'Adjustments require baking'],
      [removal?.enabled, 'Background removal requires baking'],
    ]),
  ]
}

/** Whether ProPresenter can draw the layer itself, and why not. */
export function analyzeLayer(layer: Layer, mode: ExportMode): LayerAnalysis {
  const reasons = reasonsOf(layer, mode)
  return { needsBaking: reasons.length > 0, reasons }
}

const findInkBleedMask = ({ masks }: Layer) => masks?.find((mask) => mask.visible && mask.inkBleedSource)

/** Its letters don't stand in straight lines in a box. */
export function textNeedsGeometryFlatten(layer: Layer): boolean {
  const { text, width, height } = layer
  if (!text) return false
  const { area, path } = text as { area?: { enabled?: boolean }; path?: { radius?: number } }
  return Boolean(
    findInkBleedMask(layer) || area?.enabled || (path?.radius ?? 0) > 0 || warpOf(text['warp'], width, height || width),
  )
}
