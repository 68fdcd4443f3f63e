import { createFill } from '../../../fills/createFill.ts'
import type { Fill } from '../../../fills/fill.ts'
import { createTextLayer } from '../../../layers/factories.ts'
import { fillsOfLayer } from '../../../layers/fillLists.ts'
import type { Layer } from '../../../layers/layer.ts'
import { shown } from './fidelity.ts'

/** The layer itself when all stay. */
export function filterLayerFills(layer: Layer, keeps: (fill: Fill) => boolean): Layer {
  if (fillsOfLayer(layer).every(keeps)) return layer
  const kept = <Holder extends { fills?: Fill[] }>(holder: Holder): Holder =>
    holder.fills ? { ...holder, fills: holder.fills.filter(keeps) } : holder
  const { shape, text, vector } = layer
  return {
    ...kept(layer),
    ...(shape && { shape: kept(shape) }),
    ...(text && { text: kept(text) }),
    ...(vector && { vector: kept(vector) }),
  }
}

/** "Still" changes nothing here: the delivery puts a picture in the place of each clip. */
export function applyBackgroundMotionMode(layers: Layer[], mode: string | undefined): Layer[] {
  if (mode !== 'off') return layers
  return layers.flatMap((layer) => {
    const stilled = filterLayerFills(layer, ({ type }) => type !== 'video')
    return stilled === layer || fillsOfLayer(stilled).length ? [stilled] : []
  })
}

export const isLiveInputFill = ({ video }: Pick<Fill, 'video'>): boolean =>
  video?.source?.kind === 'live-input' || Boolean(video?.liveInput)
const solid = (id: string, color: string): Fill => ({ ...createFill('color', { color }), id })
const ink = ({ id }: Layer) => solid(`${id}-on-screens-ink`, '#f4f2f0')

function onScreensCaptionLayer(layer: Layer): Layer {
  const { x, y, width, height, rotation, zIndex, scaleX, scaleY, parentId, tier } = layer
  const caption = createTextLayer(x, y, 'Showing on the screens')
  const fontSize = Math.min(64, Math.max(16, Math.round(Math.min(width, height) * 0.05)))
  const look = { fontFamily: 'Inter', fontSize, fontWeight: 600, align: 'center', lineHeight: 1.2, fills: [ink(layer)] }
  return {
    ...caption,
    id: `${layer.id}-on-screens`,
    width,
    height,
    rotation,
    zIndex,
    scaleX,
    scaleY,
    parentId,
    tier,
    text: { ...caption.text!, ...look, verticalAlign: 'middle', resize: 'fixed' },
  }
}

/** A camera's picture never reaches a phone: a card says where to look. */
export function adaptLayerForPhones(layer: Layer): Layer[] {
  let adapted = filterLayerFills(layer, (fill) => !isLiveInputFill(fill))
  if (adapted === layer) return [layer]
  if (adapted.text && shown(layer.text?.fills).length && !shown(adapted.text.fills).length)
    adapted = { ...adapted, text: { ...adapted.text, fills: [ink(layer)] } }
  const body = ({ fills, shape }: Layer) => shown([...(fills ?? []), ...(shape?.fills ?? [])]).length
  if (layer.type === 'text' || body(adapted) === body(layer)) return [adapted]
  const fills = [solid(`${layer.id}-on-screens-card`, '#1c1b1b')]
  if (!body(adapted))
    adapted = adapted.shape ? { ...adapted, shape: { ...adapted.shape, fills } } : { ...adapted, fills }
  return [adapted, onScreensCaptionLayer(layer)]
}

const editorOnlyFields = new Set(
  `locked collapsed colorLabel lockedProperties excludeFromTranslation role inferredRole roleConfidence componentChildRole
  spineOrigin templateProvenance gameOverlay anchor originalManifestData _pendingDuplicate _isPrimaryVariant credits`.split(
    /\s+/,
  ),
)
export const stripEditorOnlyFields = (layer: Layer): Layer =>
  JSON.parse(
    JSON.stringify(layer, function (this: object, key, value: unknown) {
      return editorOnlyFields.has(key) && 'zIndex' in this ? undefined : value
    }),
  ) as Layer
