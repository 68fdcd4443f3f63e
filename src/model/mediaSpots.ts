import type { Fill, MediaSource } from '../fills/fill.ts'
import type { Layer } from '../layers/layer.ts'
import { isRecord } from './equality.ts'

/** One place of a layer that points at a picture or a clip. */
export interface MediaSpot {
  kind: 'image' | 'video' | 'mask'
  /** The layer's record that holds it; "layer" for its own fills. */
  place: 'image' | 'shape' | 'text' | 'vector' | 'frame' | 'group' | 'layer' | 'mask'
  /** The layer itself or one nested in it. */
  layer: Layer
  /** Absent for the image record, a shape's `imageFill` and masks. */
  fill?: Fill
}
/** What to leave out; by default every place is visited. */
export interface MediaSpotOptions {
  video?: boolean
  masks?: boolean
  /** Layers nested in `childLayers`. */
  children?: boolean
}
type Media = MediaSource & Record<string, unknown>
export type MediaChange = (media: Media, spot: MediaSpot) => MediaSource
type Records = Record<string, unknown>

/** The holder itself when `change` answers what was there; an absent key is never added. */
function withChanged(holder: Records, key: string, change: (value: unknown) => unknown): Records {
  const before = holder[key]
  if (before === undefined || before === null) return holder
  const after = change(before)
  return after === before ? holder : { ...holder, [key]: after }
}
function mapList(value: unknown, change: (entry: Records) => Records): unknown {
  if (!Array.isArray(value)) return value
  const mapped = value.map((entry: unknown) => (isRecord(entry) ? change(entry) : entry))
  return mapped.some((entry, index) => entry !== value[index]) ? mapped : value
}

const inRecord = (holder: Records, key: string, map: (record: Records) => Records) =>
  withChanged(holder, key, (value) => (isRecord(value) ? map(value) : value))

/** Layers nested in a layer, wherever versions have kept them. The layer itself when none changes. */
export function mapChildLayers(layer: Layer, change: (child: Layer) => Layer): Layer {
  const mapChildren = (holder: Records) =>
    withChanged(holder, 'childLayers', (list) =>
      mapList(list, (child) => change(child as unknown as Layer) as unknown as Records),
    )
  let mapped = layer as unknown as Records
  for (const place of ['frame', 'adjustment']) mapped = inRecord(mapped, place, mapChildren)
  return mapChildren(mapped) as unknown as Layer
}

/**
 * The one function that knows every place in a layer that holds media. Answers the layer itself when `change` answers
 * every record unchanged, else a copy of what changed; the layer given is never written to.
 */
export function mapMediaSpots(layer: Layer, change: MediaChange, options: MediaSpotOptions = {}): Layer {
  const apply = (spot: Omit<MediaSpot, 'layer'>) => (media: unknown) =>
    isRecord(media) ? change(media as Media, { ...spot, layer }) : media

  const mapFill = (place: MediaSpot['place']) => (entry: Records) => {
    const fill = entry as unknown as Fill
    if (fill.type === 'image') return withChanged(entry, 'image', apply({ kind: 'image', place, fill }))
    if (fill.type === 'video' && options.video !== false)
      return withChanged(entry, 'video', apply({ kind: 'video', place, fill }))
    if (fill.type !== 'repeat' || fill.repeat?.source?.kind !== 'media') return entry
    return withChanged(entry, 'repeat', (repeat) =>
      withChanged(repeat as Records, 'source', apply({ kind: 'image', place, fill })),
    )
  }
  const mapPaints = (holder: Records, place: MediaSpot['place']) => {
    const filled = withChanged(holder, 'fills', (fills) => mapList(fills, mapFill(place)))
    return withChanged(filled, 'strokes', (strokes) =>
      mapList(strokes, (stroke) =>
        withChanged(stroke, 'paint', (paint) => (isRecord(paint) ? mapFill(place)(paint) : paint)),
      ),
    )
  }

  let mapped = withChanged(layer as unknown as Records, 'image', apply({ kind: 'image', place: 'image' }))
  mapped = inRecord(mapped, 'shape', (shape) =>
    withChanged(shape, 'imageFill', apply({ kind: 'image', place: 'shape' })),
  )
  mapped = mapPaints(mapped, 'layer')
  for (const place of ['shape', 'text', 'vector', 'frame', 'group'] as const)
    mapped = inRecord(mapped, place, (record) => mapPaints(record, place))
  if (options.masks !== false)
    mapped = withChanged(mapped, 'masks', (masks) =>
      mapList(masks, (mask) => withChanged(mask, 'textureSource', apply({ kind: 'mask', place: 'mask' }))),
    )
  const own = mapped as unknown as Layer
  return options.children === false ? own : mapChildLayers(own, (child) => mapMediaSpots(child, change, options))
}

/** The records passed to `visit` are the layer's own: a visitor that owns the layer may write to them. */
export function visitMediaSpots(
  layer: Layer,
  visit: (media: Media, spot: MediaSpot) => void,
  options: MediaSpotOptions = {},
): void {
  mapMediaSpots(
    layer,
    (media, spot) => {
      visit(media, spot)
      return media
    },
    options,
  )
}

/** Every record of the layer that carries `src`, `assetHash` and `assetRef`: live records, not copies. */
export function collectAssetPaints(layer: Layer, options?: MediaSpotOptions): MediaSource[] {
  const paints: MediaSource[] = []
  visitMediaSpots(layer, (media) => paints.push(media), options)
  return paints
}
