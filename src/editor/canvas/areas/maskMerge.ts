import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { getLayerImageFill, type ImagePlacement } from '../../../layers/imagePlacement.ts'
import { maskTextureSource } from '../../../layers/layerMasks.ts'
import type { LayerMask, Size, TextureMaskSource } from '../../../layers/mask.ts'
import { createCanvas } from '../../../renderer/canvas2d/blur.ts'
import { renderCutoutMask } from '../../../renderer/canvas2d/cutoutMask.ts'
import { loadImageElement } from '../../../renderer/canvas2d/pictures.ts'
import { toDataUrl } from '../../../services/projectFolder/storage/dataUrl.ts'
import { getProjectFileService } from '../../../services/projectFolder/project/ProjectFileService.ts'
import type { Coverage } from './shapes.ts'

export type MergeMode = 'reveal' | 'hide'

/** The mask that marked pixels are painted into. */
export interface MaskMergeTarget {
  layerId: string
  maskId: string
  placement: ImagePlacement
  /** The mask's picture so far, or one grey for all of it. */
  base: string | number
  /** It hides nothing yet. */
  emptyContribution: boolean
  /** False once another slide or project is open: what was worked out meanwhile must not land there. */
  isStillOpen: () => boolean
}

const { getState } = useEditorStore

export function watchOpenSlide(): () => boolean {
  const placeNow = () =>
    [getProjectFileService().session, getState().activeSlideId, getState().getCurrentVariantKey()].join()
  const place = placeNow()
  return () => placeNow() === place
}

/** It covers its layer one to one, so that a picture of the layer's size can take its place. */
const isMergeableMaskTexture = ({ fit, scale, rotation, offset, channel, invert }: TextureMaskSource) =>
  fit === 'fill' && (scale || 1) === 1 && !rotation && !offset?.x && !offset?.y && channel === 'luma' && !invert

function maskBaseSource({ type, textureSource, brushSource }: LayerMask): string | number | null {
  if (type === 'brush' || !textureSource?.src) return brushSource?.base === 'hide' ? 0 : 255
  return isMergeableMaskTexture(textureSource) ? textureSource.src : null
}

const maskIsEmpty = ({ textureSource, brushSource }: LayerMask) => !textureSource?.src && !brushSource?.strokes.length

/** A layer without a mask to paint into gets one, which the step of `commitMaskBitmap` holds. Throws a sentence. */
export function prepareMaskTarget(layerId: string): MaskMergeTarget {
  const layerNow = () => getState().layers.find(({ id }) => id === layerId)
  const placement = getLayerImageFill(layerNow())
  if (!placement) throw new Error('Select an image layer to use this selection.')
  const maskId = getState().ensurePaintMask(layerId)
  const mask = layerNow()?.masks?.find(({ id }) => id === maskId)
  if (!mask) throw new Error('Could not find a mask to select into.')
  const base = maskBaseSource(mask)
  if (base === null) throw new Error('This mask’s bitmap can’t be merged into — add a new mask and try the wand there.')
  return {
    layerId,
    maskId: mask.id,
    placement,
    base,
    emptyContribution: maskIsEmpty(mask),
    isStillOpen: watchOpenSlide(),
  }
}

async function toPngUrl(canvas: OffscreenCanvas): Promise<string> {
  return toDataUrl(new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer()), 'image/png')
}

export function maskToGreyPng({ alpha, width, height }: Coverage): Promise<string> {
  const pen = createCanvas(width, height)
  const picture = pen.createImageData(width, height)
  const pixels = new Uint32Array(picture.data.buffer)
  for (let at = 0; at < pixels.length; at++) pixels[at] = 0xff000000 | (alpha[at]! * 0x010101)
  pen.putImageData(picture, 0, 0)
  return toPngUrl(pen.canvas)
}

const loadMaskBitmap = (src: string): Promise<HTMLImageElement> =>
  loadImageElement(src).catch(() => Promise.reject(new Error('Failed to load mask bitmap')))

async function paintedWith(paint: string | number, { width, height }: Size) {
  const pen = createCanvas(width, height)
  pen.fillStyle = typeof paint === 'number' ? `rgb(${paint} ${paint} ${paint})` : '#000000'
  pen.fillRect(0, 0, pen.canvas.width, pen.canvas.height)
  if (typeof paint === 'number') return pen
  pen.drawImage(await loadMaskBitmap(paint), 0, 0, pen.canvas.width, pen.canvas.height)
  return pen
}

async function mergeSelectionIntoMaskBitmap(base: string | number, placed: string, frame: Size, mode: MergeMode) {
  const [pen, marked] = await Promise.all([paintedWith(base, frame), paintedWith(placed, frame)])
  if (mode === 'hide') {
    Object.assign(marked, { globalCompositeOperation: 'difference', fillStyle: '#ffffff' })
    marked.fillRect(0, 0, marked.canvas.width, marked.canvas.height)
  }
  pen.globalCompositeOperation = mode === 'hide' ? 'darken' : 'lighten'
  pen.drawImage(marked.canvas, 0, 0)
  return toPngUrl(pen.canvas)
}

/** Alone in a mask, marked pixels are all that shows, or all that hides. */
const maskBaseForMode = (base: string | number, isEmpty: boolean, mode: MergeMode): string | number =>
  isEmpty ? (mode === 'reveal' ? 0 : 255) : base

/** The mask's picture once marked pixels of the layer's picture show or hide. */
export async function buildWandMaskBitmap(
  { placement, base, emptyContribution }: Pick<MaskMergeTarget, 'placement' | 'base' | 'emptyContribution'>,
  marked: Coverage,
  mode: MergeMode,
): Promise<string> {
  const placed = await renderCutoutMask(await maskToGreyPng(marked), marked, placement)
  return mergeSelectionIntoMaskBitmap(maskBaseForMode(base, emptyContribution, mode), placed, placement.frame, mode)
}

/** Into the project's media. Without a project the picture stays in the mask itself. */
export async function storeMaskBitmapAsset(
  dataUrl: string,
  name: string,
): Promise<{ src: string; assetHash?: string }> {
  try {
    const bytes = Uint8Array.from(atob(dataUrl.slice(dataUrl.indexOf(',') + 1)), (letter) => letter.charCodeAt(0))
    const stored = await getProjectFileService().importImageFileWithHash(new Blob([bytes], { type: 'image/png' }), name)
    if (stored) return { src: stored.url, assetHash: stored.assetHash }
  } catch (error) {
    console.warn('[maskAssetPersistence] could not store mask bitmap in assets/:', error)
  }
  return { src: dataUrl }
}

export const leftSlideText = 'Another slide was opened meanwhile, so nothing was changed.'

/** One undo step. */
export async function commitMaskBitmap(
  { layerId, maskId, isStillOpen }: MaskMergeTarget,
  dataUrl: string,
): Promise<void> {
  const picture = isStillOpen() && (await storeMaskBitmapAsset(dataUrl, 'mask-selection'))
  if (!picture || !isStillOpen()) throw new Error(leftSlideText)
  const changes = { type: 'texture', textureSource: maskTextureSource(picture), aiSource: undefined } as const
  getState().updateMaskV2(layerId, maskId, changes, { history: false })
  getState().pushHistory(true)
}
