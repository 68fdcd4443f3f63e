import { computeImageFillRect, type ImagePlacement } from '../../layers/imagePlacement.ts'
import type { Size } from '../../layers/mask.ts'
import { loadImageElement } from './pictures.ts'

/** The picture of a layer where the layer shows it, on black, as a PNG of the frame's size. */
export async function renderCutoutMask(url: string, natural: Size, placement: ImagePlacement): Promise<string> {
  const { x, y, width, height, rotation } = computeImageFillRect(natural, placement)
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(placement.frame.width))
  canvas.height = Math.max(1, Math.round(placement.frame.height))
  const pen = canvas.getContext('2d', { colorSpace: 'srgb' })
  if (!pen) throw new Error('No 2D context for cutout mask')
  pen.fillStyle = '#000000'
  pen.fillRect(0, 0, canvas.width, canvas.height)
  const picture = await loadImageElement(url)
  pen.translate(x + width / 2, y + height / 2)
  pen.rotate((rotation * Math.PI) / 180)
  pen.drawImage(picture, -width / 2, -height / 2, width, height)
  return canvas.toDataURL('image/png')
}
