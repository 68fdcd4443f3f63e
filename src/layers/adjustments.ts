import type { Fill } from '../fills/fill.ts'
import type { ShadowEntry } from '../model/layerShadows.ts'
import { getLayerFills } from './fillLists.ts'
import type { Layer } from './layer.ts'

/** In the order in which they act: tones first, so that grain and vignette lie on the finished picture. */
export const adjustmentIds = [
  'colorAdjust',
  'levels',
  'curves',
  'threshold',
  'gradientMap',
  'gaussianBlur',
  'motionBlur',
  'radialBlur',
  'sharpen',
  'noise',
  'pixelate',
  'vignette',
] as const
export type AdjustmentId = (typeof adjustmentIds)[number]
export type Adjustment = { enabled?: boolean } & Record<string, unknown>

type Adjusted = Pick<Layer, 'fx'>
const filtersOf = ({ fx }: Adjusted) => (fx?.filters ?? {}) as Record<string, Adjustment | undefined>

export const getAdjustment = (layer: Adjusted, id: AdjustmentId): Adjustment | undefined =>
  (id === 'gradientMap' ? (layer.fx?.gradientMap as Adjustment | undefined) : filtersOf(layer)[id]) ?? undefined

/** Null takes the adjustment away. */
export function withAdjustment(layer: Adjusted, id: AdjustmentId, adjustment: Adjustment | null): Adjusted {
  const replacedIn = (record: Record<string, unknown> = {}) => {
    const { [id]: _replaced, ...others } = record
    return adjustment ? { ...others, [id]: adjustment } : others
  }
  return { fx: id === 'gradientMap' ? replacedIn(layer.fx) : { ...layer.fx, filters: replacedIn(filtersOf(layer)) } }
}

/** A blurred photo that faded out at its border would show a dark frame where it fills the screen. */
function isUprightPicture(layer: Layer): boolean {
  const isPicture = ({ type, visible }: Fill) => visible && (type === 'image' || type === 'video')
  const isFilled = layer.type === 'image' || (layer.shape?.type === 'rect' && getLayerFills(layer).some(isPicture))
  return isFilled && !layer.rotation
}

function rowsOf(layer: Layer, id: AdjustmentId, values: Adjustment): (Partial<Fill> & Pick<Fill, 'type'>)[] {
  if (id === 'gaussianBlur')
    return [
      {
        type: 'blur',
        blur: { radius: values['amount'], edgeMode: isUprightPicture(layer) ? 'repeat' : 'transparent' },
      },
    ]
  if (id !== 'colorAdjust') return [{ type: id.replace(/[A-Z]/, (letter) => `-${letter.toLowerCase()}`), [id]: values }]
  return [
    { type: 'brightness-contrast', brightnessContrast: values },
    { type: 'hue-saturation', hueSaturation: values },
  ]
}

/** The adjustments that are switched on, as the effect rows that draw them. */
export function adjustmentRowsOf(layer: Layer): Fill[] {
  if (!layer.fx) return []
  return adjustmentIds.flatMap((id) => {
    const values = getAdjustment(layer, id)
    const rows = values?.enabled ? rowsOf(layer, id, values) : []
    return rows.map((row) => ({ id, visible: true, opacity: 1, blendMode: 'normal', ...row }))
  })
}

function hasFilteredStyle({ effects }: Layer): boolean {
  const { outerGlowEnabled, innerGlowEnabled, bevelEnabled, colorOverlayEnabled, gradientOverlayEnabled, shadows } =
    effects ?? {}
  const isInner = (shadow: ShadowEntry) => shadow?.enabled && shadow.inner
  return (
    !!(outerGlowEnabled || innerGlowEnabled || bevelEnabled || colorOverlayEnabled || gradientOverlayEnabled) ||
    (Array.isArray(shadows) && shadows.some(isInner))
  )
}

/** Whether filters act on the layer as a whole: adjustments, overlays, glows, inner shadows or a bevel. */
export const hasFilteredLook = (layer: Layer): boolean => hasFilteredStyle(layer) || adjustmentRowsOf(layer).length > 0
