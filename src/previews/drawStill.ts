import type { Size } from '../layers/mask.ts'
import type { SlideSource } from './previewPorts.ts'
import { renderStill } from './renderStill.ts'
import { withShownSlides } from './shownSlides.ts'
import {
  bytesOf,
  livePreviewTileSize,
  previewFilesOf,
  stillKey,
  stillPath,
  type StillAddress,
  type StillKind,
} from './stillFiles.ts'
import { writeLivePreviewStamp } from './stillStamps.ts'

type Still = Parameters<typeof renderStill>

/** Draws now: go through the render queue. */
export async function drawStill(
  variant: Still[0],
  kind: StillKind,
  options: Still[2] & Pick<SlideSource, 'file'>,
): Promise<Blob> {
  const layers = [...(await withShownSlides(variant.layers, { ...options, canvasSize: variant.canvasSize }))]
  return renderStill({ ...variant, layers }, kind, options)
}

const revisions = new Map<string, number>()
/** How often this slide's stored pictures were written in this run. */
export const livePreviewRevision = (address: StillAddress): number => revisions.get(stillKey(address)) ?? 0

export interface StoredStill {
  projectPath: string
  address: StillAddress
  kind: StillKind
  image: Blob
  stamp: string
}
/** The stamp comes last: a picture without its stamp is only drawn again. */
export async function storeStill({ projectPath, address, kind, image, stamp }: StoredStill): Promise<void> {
  const files = await previewFilesOf(projectPath)
  if (!files) return
  await files.write(stillPath(address, kind), await bytesOf(image))
  await writeLivePreviewStamp(projectPath, address, stamp, kind)
  revisions.set(stillKey(address), livePreviewRevision(address) + 1)
}

async function shrink(image: Blob, { width, height }: Size): Promise<Blob> {
  const bitmap = await createImageBitmap(image)
  try {
    const canvas = new OffscreenCanvas(width, height)
    const context = canvas.getContext('2d')!
    context.imageSmoothingQuality = 'high'
    context.drawImage(bitmap, 0, 0, width, height)
    return await canvas.convertToBlob({ type: 'image/webp', quality: 0.88 })
  } finally {
    bitmap.close()
  }
}
interface TileOptions extends StillAddress {
  projectPath: string
  master: Blob
  canvasSize: Size
  stamp: string
  alreadyTileSized?: boolean
}
/** Makes the small still from the large one; false when it can't be made or written. */
export async function saveLivePreviewTile({ projectPath, master, canvasSize, stamp, ...more }: TileOptions) {
  const { alreadyTileSized, fileId, slideId, formatId } = more
  const size = livePreviewTileSize(canvasSize)
  const isSmall = alreadyTileSized === true || canvasSize.width <= size.width
  try {
    const image = isSmall ? master : await shrink(master, size)
    await storeStill({ projectPath, address: { fileId, slideId, formatId }, kind: 'tile', image, stamp })
    return true
  } catch {
    return false
  }
}
