import { isDistorted } from '../../geometry/distort.ts'
import { isPaintFill, type Fill } from '../../fills/fill.ts'
import type { Layer } from '../../layers/layer.ts'
import type { TextBuildRequest } from '../../motion/resolved.ts'
import { storedShadows } from '../styles/storedShadows.ts'
import { isTextLayer, layoutFields, type TextLayer, type TextLayout } from '../text/textLayout.ts'
import { getTextStrokes } from '../text/textStrokes.ts'
import { warpOf } from '../text/textWarp.ts'

type Request = Pick<TextBuildRequest, 'granularity'>
/** Whether a text can come piece by piece, and if not, why. */
export interface UnitVerdict {
  units: boolean
  reason: string | null
  /** Each piece keeps its strokes, shadows and patterns. */
  via?: 'plates'
  granularity?: string
}
type Layout = Pick<TextLayout, 'lineSpaceBefore' | 'lineIndent' | 'runSegments'>

const perUnit: UnitVerdict = Object.freeze({ units: true, reason: null })
const asBlock: UnitVerdict = Object.freeze({ units: false, reason: null })
const normalBlend = new Set([undefined, 'normal', 'source-over'])

const glyphFills = ({ text }: TextLayer): Fill[] =>
  (text.fills ?? []).filter((fill) => fill.visible && (fill.scope ?? 'glyph') === 'glyph')
const isPicture = (fill: Fill) => ['image', 'video', 'repeat'].includes(fill.type) || !isPaintFill(fill)
const glyphShadows = (layer: Layer) => storedShadows(layer, { inner: false, scope: 'glyph' })
const hasKeys = (record: unknown) => !!record && Object.keys(record).length > 0

/** The first that is true decides. */
const refusals: [reason: string, test: (layer: TextLayer, layout: Layout | null) => boolean][] = [
  ['path', ({ text }) => !!text['path']],
  ['distort', ({ distort }) => isDistorted(distort)],
  ['warp', ({ text, width, height }) => !!warpOf(text['warp'], width, height)],
  ['precomp', (layer) => layer.text['fillPlate'] === true || glyphFills(layer).some(isPicture)],
  [
    'paragraph',
    ({ pivotOverride }, layout) =>
      !pivotOverride && !!layout && [...layout.lineSpaceBefore, ...layout.lineIndent].some((space) => space > 0),
  ],
  [
    'canvas-fill',
    ({ text }, layout) =>
      !!layout?.runSegments?.length || hasKeys(layoutFields(text).features) || hasKeys(layoutFields(text).axes),
  ],
  ['gradient', (layer) => !glyphFills(layer).length || glyphFills(layer).some(({ type }) => type !== 'color')],
  ['stroke', (layer) => getTextStrokes(layer).length > 0],
  ['shadow', (layer) => glyphShadows(layer).length > 0],
]

export function unitBuildVerdict(layer: Layer, request: Request | null, layout: Layout | null): UnitVerdict {
  if (!request || request.granularity === 'block' || !isTextLayer(layer)) return asBlock
  const refusal = refusals.find(([, refuses]) => refuses(layer, layout))
  return refusal ? { units: false, reason: refusal[0] } : perUnit
}

const coarser: Record<string, string> = { char: 'word', word: 'line' }
export const coarserGranularity = (granularity: string): string => coarser[granularity] ?? 'block'

const liftable = new Set<string | null>(['stroke', 'shadow', 'gradient', 'precomp'])

/** Richer text in pieces; null when it can't be. */
export function styledUnitVerdict(layer: Layer, granularity: string, reason: string | null): UnitVerdict | null {
  if (!liftable.has(reason) || !isTextLayer(layer) || !normalBlend.has(layer.blendMode)) return null
  const fills = glyphFills(layer)
  if (
    layer.text['fillPlate'] === true ||
    fills.some((fill) => fill.type === 'video' || !normalBlend.has(fill.blendMode))
  )
    return null
  const isLong = (shadow: object) => (shadow as { transform?: { kind?: string } }).transform?.kind === 'long'
  if (glyphShadows(layer).some(isLong)) return null
  if (granularity === 'char' && fills.some(isPicture))
    return { units: true, reason: 'precomp', via: 'plates', granularity: coarserGranularity(granularity) }
  return { units: true, reason: null, via: 'plates', granularity }
}

/** What previews, outputs and exports all ask, so that they show the same. */
export function resolveBuildUnitSupport(
  layer: Layer,
  request: Request | null,
  layout: Layout | null,
  { styledUnits }: { styledUnits: boolean },
): UnitVerdict {
  const plain = unitBuildVerdict(layer, request, layout)
  if (!styledUnits || plain.units || !plain.reason || !request) return plain
  return styledUnitVerdict(layer, request.granularity, plain.reason) ?? plain
}
