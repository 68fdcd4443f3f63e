import { isSlideOwnVideo, resolveClipPlaybackMode } from '../../../fills/clipPlayback.ts'
import { createFill } from '../../../fills/createFill.ts'
import type { Fill, GradientFill, ImageFill, MediaSource, VideoFill } from '../../../fills/fill.ts'
import { getLayerFills, withLayerFills } from '../../../layers/fillLists.ts'
import type { ImageRecord, Layer, ShapeRecord } from '../../../layers/layer.ts'
import type { Size } from '../../../layers/mask.ts'
import { DEFAULT_CANVAS_SIZE } from '../../../model/canvasFormats.ts'
import { generateUuid } from '../../../model/ids.ts'
import type { HeskFile, HeskSlide, HeskSlideVariant } from '../../../model/records.ts'
import { getPrimaryKey } from '../../../model/variantKeys.ts'
import type { LibraryAssetRef } from './assetPorts.ts'
import type { PlaceableMedia } from './placeableMedia.ts'

/** Of media that a content pack or a library holds, the reference; of the project's own, the key of its bytes. */
const originOf = ({ src, assetHash, library }: Pick<PlaceableMedia, 'src' | 'assetHash' | 'library'>): MediaSource => {
  if (library) return { assetRef: { library, ...(src && { fallback: src }) } }
  return assetHash ? { assetHash } : {}
}

const shapeLayer = (fields: Partial<Layer> & Pick<Layer, 'id' | 'name' | 'width' | 'height'>): Layer => ({
  type: 'shape',
  x: 0,
  y: 0,
  rotation: 0,
  visible: true,
  opacity: 1,
  locked: false,
  zIndex: 0,
  ...fields,
})

export type BackgroundKind = 'color' | 'gradient' | 'image' | 'video'
export interface BackgroundOptions extends Partial<Pick<PlaceableMedia, 'src' | 'assetHash' | 'library'>> {
  canvasSize: Size
  kind: BackgroundKind
  color?: string
}
const backgroundNames: Record<BackgroundKind, string> = {
  color: 'Background Color',
  gradient: 'Background Gradient',
  image: 'Background Image',
  video: 'Background Video',
}
const darkGradient = (): GradientFill => ({
  enabled: true,
  type: 'linear',
  angle: 90,
  colorStops: [
    { offset: 0, color: '#000000', opacity: 1 },
    { offset: 1, color: '#1a1a1a', opacity: 1 },
  ],
})

function backgroundPaint({ kind, color, src = '', ...media }: BackgroundOptions): Partial<Layer> {
  const origin = originOf({ src, ...media })
  const hash = media.assetHash ? { assetHash: media.assetHash } : {}
  if (kind === 'color') return { shape: { type: 'rect', fill: color || '#000000', fillOpacity: 1 } }
  if (kind === 'gradient') {
    const gradient = darkGradient()
    return { shape: { type: 'rect', fillType: 'gradient', gradient, fills: [createFill('gradient', { gradient })] } }
  }
  if (kind === 'image')
    return {
      shape: {
        type: 'rect',
        imageFill: { src, fit: 'cover', ...hash },
        fills: [createFill('image', { image: { src, fit: 'cover', ...origin } })],
      },
      image: { src, type: 'image', ...hash },
    }
  const video: VideoFill = { src, fit: 'cover', playbackMode: 'loop', muted: true, volume: 1, ...origin }
  return { shape: { type: 'rect', fills: [createFill('video', { video })] } }
}

/** The one layer of a variant that lies below everything and fills the canvas. */
export const createBackgroundLayer = (options: BackgroundOptions): Layer =>
  shapeLayer({
    id: `bg_${generateUuid()}`,
    name: backgroundNames[options.kind] ?? backgroundNames.video,
    width: options.canvasSize.width,
    height: options.canvasSize.height,
    zIndex: -1000,
    tier: 'background',
    ...backgroundPaint(options),
  })

const playbackOf = ({ clipProbe, dropDefaults }: PlaceableMedia): Partial<VideoFill> => ({
  playbackMode: resolveClipPlaybackMode(dropDefaults, undefined, clipProbe),
  muted: dropDefaults?.muted ?? !isSlideOwnVideo(clipProbe),
  ...(dropDefaults?.volume !== undefined && { volume: dropDefaults.volume }),
})
function createMediaFill(media: PlaceableMedia): Fill {
  const { kind, src, dropDefaults } = media
  const placed = { src, fit: dropDefaults?.fit ?? 'cover' }
  return kind === 'video'
    ? createFill('video', { video: { ...placed, ...playbackOf(media), ...originOf(media) } })
    : createFill('image', { image: { ...placed, ...originOf(media) } })
}

/** In the middle of the canvas, never enlarged. Without a natural size it covers the canvas. */
export function createMediaLayer(options: { media: PlaceableMedia; canvasSize: Size; naturalSize?: Size }): Layer {
  const { media, canvasSize, naturalSize } = options
  const source = naturalSize?.width && naturalSize.height ? naturalSize : canvasSize
  const scale = Math.min(canvasSize.width / source.width, canvasSize.height / source.height, 1)
  const [width, height] = [Math.round(source.width * scale), Math.round(source.height * scale)]
  const fills = [createMediaFill(media)]
  return shapeLayer({
    id: `media_${generateUuid()}`,
    name: media.name || (media.kind === 'video' ? 'Video' : 'Image'),
    x: Math.round((canvasSize.width - width) / 2),
    y: Math.round((canvasSize.height - height) / 2),
    width,
    height,
    shape: { type: 'rect', cornerRadius: 0, stroke: 'transparent', strokeWidth: 0, fills },
  })
}

export const isBackgroundLayer = (layer: Pick<Layer, 'tier'>): boolean => layer.tier === 'background'
export const findBackgroundLayer = (layers: readonly Layer[]): Layer | undefined => layers.find(isBackgroundLayer)
function paintIdentity({ type, video, image, color, colorRef, gradient }: Fill): string {
  const mediaOf = ({ assetRef, assetHash, src }: MediaSource = {}) =>
    assetRef
      ? JSON.stringify('library' in assetRef ? [assetRef.library.projectId, assetRef.library.relPath] : assetRef)
      : assetHash || src
  if (type === 'image') return `image|${mediaOf(image)}`
  if (type === 'color') return `color|${color ?? (colorRef as { literal?: string } | undefined)?.literal ?? ''}`
  if (type === 'video') {
    const mode = resolveClipPlaybackMode(video, { tier: 'background' })
    return ['video', mediaOf(video), mode, video?.startTime, video?.endTime].join('|')
  }
  const stops = gradient?.colorStops.map((stop) => [stop.offset, stop.color, stop.opacity].join(':'))
  return ['gradient', gradient?.type, gradient?.angle, stops?.join()].join('|')
}
/** Equal for backgrounds that show the same, so that one can stay on while the slide changes. */
export function backgroundIdentityKey(layer: Layer | null | undefined): string | null {
  if (!layer) return null
  const { fills = [], imageFill, fill: color } = layer.shape ?? {}
  const kinds = ['video', 'image', 'color', 'gradient']
  const [paint] = kinds.flatMap((kind) => fills.find(({ type }) => type === kind) ?? [])
  if (paint) return paintIdentity(paint)
  if (imageFill?.src) return `image|${imageFill.src}`
  return typeof color === 'string' && color ? `color|${color}` : `bg|${layer.id}`
}
/** In place of the background that is there, with its id and depth; else on its own. */
export function withBackgroundLayer(layers: readonly Layer[], background: Layer): Layer[] {
  const old = findBackgroundLayer(layers)
  if (!old) return [...layers, background]
  return layers.map((layer) => (layer === old ? { ...background, id: old.id, zIndex: old.zIndex } : layer))
}
export const withLayerOnTop = (layers: readonly Layer[], added: Layer): Layer[] => [
  ...layers,
  { ...added, zIndex: layers.reduce((top, layer) => Math.max(top, layer.zIndex ?? 0), 0) + 1 },
]

/** Null when the slide or a variant of it is missing. */
export function placeMediaOnSlide(
  file: Partial<HeskFile>,
  slideId: string,
  media: PlaceableMedia,
  placement: 'background' | (string & {}),
): Partial<HeskFile> | null {
  const slide = file.slides?.find((one) => one.id === slideId)
  const key = slide && (slide.variants[getPrimaryKey(slide)] ? getPrimaryKey(slide) : Object.keys(slide.variants)[0])
  const variant = key && slide.variants[key]
  if (!variant) return null
  const canvasSize = variant.canvasSize ?? file.defaultSize ?? { ...DEFAULT_CANVAS_SIZE }
  const layers =
    placement === 'background'
      ? withBackgroundLayer(variant.layers, createBackgroundLayer({ ...media, canvasSize }))
      : withLayerOnTop(variant.layers, createMediaLayer({ media, canvasSize }))
  const changed = { ...slide, variants: { ...slide.variants, [key]: { ...variant, layers } } }
  const slides = file.slides!.map((one) => (one === slide ? changed : one))
  return { ...file, updatedAt: new Date().toISOString(), slides }
}

const isMediaFill = ({ type, image, video }: Fill) =>
  Boolean((type === 'image' && image) || (type === 'video' && video))
const ownPlacement = ['panX', 'panY', 'zoom', 'scaleX', 'scaleY', 'imageRotation', 'imageFlipX', 'imageFlipY']
const oldOrigin = ['assetHash', 'assetRef', 'backgroundRemoval', 'originalAssetPath']

function withNewPicture<T extends MediaSource>(record: T, { src, assetHash }: PlaceableMedia, dropped: string[]): T {
  const kept = Object.entries(record).filter(([key]) => ![...ownPlacement, ...oldOrigin, ...dropped].includes(key))
  return { ...Object.fromEntries(kept), src, fit: 'cover', ...(assetHash && { assetHash }) } as unknown as T
}

/** Shows other media in a layer. How the old was moved, cut or cleared in its box doesn't fit the new. */
export function replaceLayerMedia(layer: Layer, media: PlaceableMedia): Layer {
  const fills = getLayerFills(layer)
  // The one that is seen: behind it, an older one may be hidden.
  const old = fills.find((fill) => isMediaFill(fill) && fill.visible !== false) ?? fills.find(isMediaFill)
  if (!old && layer.type === 'image' && layer.image?.src)
    return { ...layer, image: withNewPicture<ImageRecord>(layer.image, media, []) }
  if (!old && layer.shape?.imageFill?.src) {
    const imageFill = withNewPicture<ImageFill>(layer.shape.imageFill, media, ['position', 'scale'])
    return { ...layer, shape: { ...layer.shape, imageFill } }
  }
  const made = createMediaFill(media)
  if (!old) return { ...layer, ...withLayerFills(layer, [...fills, made]) }
  const { visible = true, opacity = 1, blendMode = 'normal', scope, adjust } = old as Partial<Fill>
  const next = { ...made, id: old.id, visible, opacity, blendMode, ...(scope && { scope }), ...(adjust && { adjust }) }
  return {
    ...layer,
    ...withLayerFills(
      layer,
      fills.map((fill) => (fill === old ? next : fill)),
    ),
  }
}

export interface SourceReplacement {
  fromSrc: string
  toSrc: string
  library?: LibraryAssetRef
}
function withReplacedSource(fill: Fill, { fromSrc, toSrc, library }: SourceReplacement): Fill {
  if (fill.type === 'image' && fill.image?.src === fromSrc) return { ...fill, image: { ...fill.image, src: toSrc } }
  if (fill.type !== 'video' || fill.video?.src !== fromSrc) return fill
  // The new file may start elsewhere.
  const { startTime: _start, endTime: _end, assetRef, ...video } = fill.video
  const isFromLibrary = assetRef && 'library' in assetRef
  const reference = library ? { library, fallback: toSrc } : isFromLibrary && assetRef
  return { ...fill, video: { ...video, src: toSrc, ...(reference && { assetRef: reference }) } }
}

/** The same list, and the same records in it, where nothing changes. */
function mapChanged<T>(list: readonly T[], change: (item: T) => T): T[] {
  const mapped = list.map(change)
  return mapped.some((item, index) => item !== list[index]) ? mapped : (list as T[])
}

/** Another address for the same medium: a better rendition, or a file that was found again. */
export function replaceMediaSrcInLayers(
  layers: Layer[],
  fromSrc: string,
  toSrc: string,
  library?: LibraryAssetRef,
): { layers: Layer[]; changed: boolean } {
  const inFills = (fills: Fill[]) =>
    mapChanged(fills, (fill) => withReplacedSource(fill, { fromSrc, toSrc, ...(library && { library }) }))
  const next = mapChanged(layers, (layer) => {
    const { fills, shape } = layer
    const own = fills && inFills(fills)
    const shown = shape?.fills && inFills(shape.fills)
    if (own === fills && shown === shape?.fills) return layer
    return { ...layer, ...(own && { fills: own }), ...(shown && { shape: { ...shape, fills: shown } as ShapeRecord }) }
  })
  return { layers: next, changed: next !== layers }
}
/** One after the other: a source may be replaced twice. */
export const replaceMediaSources = (layers: Layer[], replacements: readonly SourceReplacement[]): Layer[] =>
  replacements.reduce(
    (list, { fromSrc, toSrc, library }) => replaceMediaSrcInLayers(list, fromSrc, toSrc, library).layers,
    layers,
  )

export function replaceMediaSrcInSlides(
  slides: HeskSlide[],
  replacements: readonly SourceReplacement[],
): { slides: HeskSlide[]; changed: boolean } {
  const next = mapChanged(slides, (slide) => {
    const variants = Object.entries(slide.variants)
    const changed = mapChanged(variants, (entry): [string, HeskSlideVariant] => {
      const [key, variant] = entry
      const layers = replaceMediaSources(variant.layers, replacements)
      return layers === variant.layers ? entry : [key, { ...variant, layers }]
    })
    return changed === variants ? slide : { ...slide, variants: Object.fromEntries(changed) }
  })
  return { slides: next, changed: next !== slides }
}

export interface TextureUpgrade {
  fromSrc: string
  toSrc: string
  assetHash: string
}
export function replaceMaskTextureSources(
  layers: Layer[],
  upgrades: readonly TextureUpgrade[],
): { layers: Layer[]; changed: boolean } {
  const next = mapChanged(layers, (layer) => {
    const masks =
      layer.masks &&
      mapChanged(layer.masks, (mask) => {
        const source = mask.textureSource
        const upgrade = upgrades.find(({ fromSrc }) => fromSrc === source?.src)
        if (!source || !upgrade) return mask
        return { ...mask, textureSource: { ...source, src: upgrade.toSrc, assetHash: upgrade.assetHash } }
      })
    return masks === layer.masks ? layer : { ...layer, masks: masks! }
  })
  return { layers: next, changed: next !== layers }
}
