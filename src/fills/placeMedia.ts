import type { MediaPlacement } from './fill.ts'

interface Size {
  width: number
  height: number
}
/** Where a picture's centre lies in the box, and how it is scaled and turned (radians) about it. */
export interface PlacedMedia {
  x: number
  y: number
  scaleX: number
  scaleY: number
  rotation: number
}

/** Which share of the room that is left lies before the medium. */
export const alignments = { left: 0, top: 0, center: 0.5, middle: 0.5, right: 1, bottom: 1 }

const upright = (media: Size, scale: number, left: number, top: number): PlacedMedia => ({
  x: left + (media.width * scale) / 2,
  y: top + (media.height * scale) / 2,
  scaleX: scale,
  scaleY: scale,
  rotation: 0,
})

/**
 * The one rule by which pictures and videos lie in their boxes. `missingFit` holds for a placement that names none.
 */
export function placeMedia(
  media: Size,
  box: Size,
  placement: MediaPlacement = {},
  missingFit: 'cover' | 'fill' = 'cover',
): PlacedMedia {
  const { transform, position, offset, align, scale: zoom, fit = missingFit } = placement
  if (transform) {
    const { cx: x, cy: y, scale = 1, scaleX = scale, scaleY = scale, rotation = 0 } = transform
    return { x, y, scaleX, scaleY, rotation: (rotation * Math.PI) / 180 }
  }
  const isInPixels = !!position && (Math.abs(position.x) > 1 || Math.abs(position.y) > 1)
  if (isInPixels) return upright(media, zoom ?? 1, position.x, position.y)
  const ratios: [number, number] = [box.width / media.width, box.height / media.height]
  if (fit !== 'cover' && fit !== 'contain')
    return { x: box.width / 2, y: box.height / 2, scaleX: ratios[0], scaleY: ratios[1], rotation: 0 }
  const fitted = fit === 'cover' ? Math.max(...ratios) : Math.min(...ratios)
  const scale = fitted * (zoom || 1)
  const grown = scale - fitted
  let left = (box.width - media.width * fitted) * alignments[align?.x ?? 'center'] - (media.width * grown) / 2
  let top = (box.height - media.height * fitted) * alignments[align?.y ?? 'middle'] - (media.height * grown) / 2
  if (position) {
    left = (box.width - media.width * scale) * (1 - position.x)
    top = (box.height - media.height * scale) * (1 - position.y)
  }
  return upright(media, scale, left + (offset?.x ?? 0), top + (offset?.y ?? 0))
}
