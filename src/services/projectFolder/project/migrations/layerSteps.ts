import { isRecord, listOf, numberOr, recordOf, type Loose } from './looseRecords.ts'

const nameOf = (layer: Loose) => String(layer.name || layer.id)
const sizeOf = (layer: Loose) => ({ width: numberOr(layer.width, 0), height: numberOr(layer.height, 0) })
const pictureFills = (layer: Loose) =>
  listOf(recordOf(layer.shape).fills).filter((fill) => fill.type === 'image' && isRecord(fill.image))

function featherOf(crop: Loose, { width, height }: { width: number; height: number }): number {
  const shorter = Math.min(width, height)
  return shorter > 0 ? Math.min(numberOr(crop.feather, 0) / shorter, 1) : 0
}

/** Up to level 3: a crop becomes the place of the picture in its fill, and its feather the layer's. */
export function cropToFillTransform(layer: Loose, changes: string[]): void {
  const crop = recordOf(layer.crop)
  if (!crop.enabled) return
  const size = sizeOf(layer)
  const image = pictureFills(layer)[0]?.image as Loose | undefined
  if (image) {
    const old = recordOf(image.transform)
    image.transform = {
      cx: numberOr(old.cx, size.width / 2) + numberOr(crop.offsetX, 0),
      cy: numberOr(old.cy, size.height / 2) + numberOr(crop.offsetY, 0),
      scale: numberOr(old.scale, 1),
      rotation: numberOr(old.rotation, 0),
      ...(old.scaleX !== undefined && { scaleX: old.scaleX }),
      ...(old.scaleY !== undefined && { scaleY: old.scaleY }),
    }
  }
  const feather = featherOf(crop, size)
  if (feather > 0 && !layer.edgeFeather) {
    layer.edgeFeather = { top: feather, right: feather, bottom: feather, left: feather }
  }
  const shape = recordOf(layer.shape)
  if (shape.edgeFeather && !layer.edgeFeather) layer.edgeFeather = shape.edgeFeather
  delete shape.edgeFeather
  delete layer.crop
  changes.push(`Migrated crop to fill transform on layer "${nameOf(layer)}"`)
}

/** Up to level 4: pictures know the box they were placed in. */
export function addPictureBounds(layer: Loose, changes: string[]): void {
  const fills = pictureFills(layer)
  if (!fills.length) return
  const size = sizeOf(layer)
  layer.originalBounds ??= size
  layer.cropOrigin ??= { x: 0, y: 0 }
  for (const fill of fills) {
    const image = fill.image as Loose
    image.transform ??= { cx: size.width / 2, cy: size.height / 2, scale: 1, rotation: 0 }
  }
  changes.push(`Added originalBounds to layer "${nameOf(layer)}"`)
}

const runtimeFields = ['_videoElement', '_isPlaying', '_currentTime']

function videoFillFrom(layer: Loose, old: Loose, id: unknown): Loose {
  const kept = Object.fromEntries(
    ['position', 'offset', 'scale'].filter((name) => old[name]).map((name) => [name, old[name]]),
  )
  return {
    id: id ?? `${typeof layer.id === 'string' && layer.id ? layer.id : 'layer'}-fill-bg-video`,
    type: 'video',
    visible: true,
    opacity: 1,
    blendMode: 'normal',
    video: { src: old.src, fit: old.fit ?? 'cover', playbackMode: 'loop', muted: true, volume: 1, ...kept },
  }
}

/** Up to level 5: a video background becomes a video fill; what only a running page needs goes. */
export function videoImageToFill(layer: Loose, changes: string[]): void {
  const old = recordOf(layer.image)
  if (old.type === 'video' && typeof old.src === 'string') {
    const fills: unknown[] = Array.isArray(layer.fills) ? layer.fills : []
    const at = fills.findIndex((fill) => isRecord(fill) && fill.type === 'video')
    const fill = videoFillFrom(layer, old, recordOf(fills[at]).id)
    layer.fills = at < 0 ? [fill, ...fills] : fills.with(at, fill)
    delete layer.image
    changes.push(`Normalized legacy bg.image.type==='video' on layer "${nameOf(layer)}"`)
  }
  const records = listOf(layer.fills)
    .filter((fill) => fill.type === 'video')
    .flatMap((fill) => [fill, recordOf(fill.video)])
  const stale = records.filter((record) => runtimeFields.some((name) => name in record))
  for (const record of stale) for (const name of runtimeFields) delete record[name]
  if (stale.length) changes.push(`Stripped runtime video fields on layer "${nameOf(layer)}"`)
}
