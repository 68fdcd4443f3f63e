import type { LinkedFile, PixelData, PlacedLayer, Layer as PsdLayer, Warp } from 'ag-psd'
import type { ManifestLayer } from '../../hooks/editorStore/legacy/manifestLayer.ts'
import { encodeRgbaImage } from '../../services/projectFolder/assets/decodePictures.ts'
import { toClampedBytes } from '../../services/projectFolder/assets/pictureSamples.ts'
import { boxOfEdges, type Box } from './psdValues.ts'

/** A document's pictures, by the path that its layers name in their place. */
export type PsdPictures = Map<string, File>

export function keepPicture(pictures: PsdPictures, content: Blob, name: string): string {
  const ending = content.type === 'image/jpeg' ? 'jpg' : 'png'
  const path = `asset_${pictures.size}.${ending}`
  const safeName = name.replace(/[/\\?%*:|"<>]/g, '_').slice(0, 80)
  pictures.set(path, new File([content], `${safeName}.${ending}`, { type: content.type }))
  return path
}

export const pixelsToPngBlob = (pixels: PixelData): Promise<Blob> =>
  encodeRgbaImage({ width: pixels.width, height: pixels.height, data: toClampedBytes(pixels) }, 'png')

/** Undefined for content that is sheared or mirrored. */
export function smartObjectPlacement({ transform, width, height }: PlacedLayer, { x, y }: Box) {
  if (transform?.length !== 8 || !width || !height) return undefined
  const corner = (at: number) => ({ x: transform[at * 2]! - x, y: transform[at * 2 + 1]! - y })
  const [first, second, opposite, last] = [corner(0), corner(1), corner(2), corner(3)]
  const top = { x: second.x - first.x, y: second.y - first.y }
  const left = { x: last.x - first.x, y: last.y - first.y }
  const [dot, cross] = [top.x * left.x + top.y * left.y, top.x * left.y - top.y * left.x]
  if (cross <= 0 || Math.abs(Math.atan2(dot, cross)) > 0.01) return undefined
  return {
    cx: (first.x + opposite.x) / 2,
    cy: (first.y + opposite.y) / 2,
    scaleX: Math.hypot(top.x, top.y) / width,
    scaleY: Math.hypot(left.x, left.y) / height,
    rotation: (Math.atan2(top.y, top.x) * 180) / Math.PI,
  }
}

/** Content that nobody bent often has a mesh all the same: four by four points, evenly spread. */
function isWarped({ style = 'none', customEnvelopeWarp }: Warp = {}): boolean {
  const mesh = customEnvelopeWarp?.meshPoints ?? []
  if (style !== 'custom' || mesh.length !== 16) return style !== 'none'
  const [first, last] = [mesh[0]!, mesh[15]!]
  const step = { x: (last.x - first.x) / 3, y: (last.y - first.y) / 3 }
  return mesh.some(
    ({ x, y }, at) => Math.hypot(first.x + (at % 4) * step.x - x, first.y + (at >> 2) * step.y - y) > 0.5,
  )
}

/** The picture that was placed, in its full size. Filters and warps are only in the layer's own pixels. */
function embeddedPicture({ id, filter, warp }: PlacedLayer, linkedFiles: readonly LinkedFile[]): Blob | null {
  const { data } = linkedFiles.find((file) => file.id === id) ?? {}
  if (!data || filter || isWarped(warp)) return null
  const type = { '137,80': 'image/png', '255,216': 'image/jpeg' }[data.subarray(0, 2).join()]
  return type ? new Blob([new Uint8Array(data)], { type }) : null
}

/** Undefined for a layer that has no pixels. */
export async function pictureAssets(
  layer: PsdLayer,
  name: string,
  { pictures, linkedFiles }: { pictures: PsdPictures; linkedFiles: readonly LinkedFile[] },
): Promise<ManifestLayer['assets']> {
  const { placedLayer, imageData } = layer
  const placement = placedLayer && smartObjectPlacement(placedLayer, boxOfEdges(layer))
  const embedded = placement && embeddedPicture(placedLayer, linkedFiles)
  if (embedded) return [{ file_path: keepPicture(pictures, embedded, name), placement }]
  if (placedLayer)
    console.warn(
      `[PSD Reader] Smart object "${name}" is externally linked or unsupported — using pre-rendered fallback`,
    )
  if (imageData) return [{ file_path: keepPicture(pictures, await pixelsToPngBlob(imageData), name) }]
  console.warn(`[PSD Reader] Image layer "${name}" has no imageData or canvas`)
  return undefined
}
