import { getActiveCanvasSize } from '../../../hooks/editorStore/canvasSize.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Rect } from '../../../geometry/transform.ts'
import { withFreshFillIds } from '../../../layers/copies.ts'
import { getLayerImageFill } from '../../../layers/imagePlacement.ts'
import type { Layer } from '../../../layers/layer.ts'
import { createMask, maskTextureSource } from '../../../layers/layerMasks.ts'
import { generateUuid } from '../../../model/ids.ts'
import { toastService } from '../../../services/app/toastService.ts'
import {
  buildWandMaskBitmap,
  commitMaskBitmap,
  leftSlideText,
  prepareMaskTarget,
  storeMaskBitmapAsset,
  watchOpenSlide,
  type MergeMode,
} from './maskMerge.ts'
import { pixelSelectionStore } from './pixelSelection.ts'
import { rasterizeSelectionInImage, rasterizeSelectionOnCanvas } from './rasterize.ts'
import { coverageBounds, type Coverage } from './shapes.ts'

function readGround() {
  const state = useEditorStore.getState()
  const selection = pixelSelectionStore.getSelection()
  const layer = state.layers.find(({ id }) => id === selection?.layerId)
  return { selection, ground: layer && { layer, layers: state.layers, design: getActiveCanvasSize(state) } }
}

/** A part of a picture of the slide, as opaque as the selection is there. */
async function cropWithSelectionAlpha(slide: Blob, area: Rect, { alpha, width }: Coverage): Promise<Blob> {
  const bitmap = await createImageBitmap(slide)
  const canvas = new OffscreenCanvas(area.width, area.height)
  const pen = canvas.getContext('2d')!
  pen.drawImage(bitmap, -area.x, -area.y)
  bitmap.close()
  const picture = pen.getImageData(0, 0, area.width, area.height)
  for (let index = 0; index < area.width * area.height; index++) {
    const row = area.y + Math.floor(index / area.width)
    const covered = alpha[row * width + area.x + (index % area.width)]!
    picture.data[index * 4 + 3] = Math.min(picture.data[index * 4 + 3]!, covered)
  }
  pen.putImageData(picture, 0, 0)
  return canvas.convertToBlob({ type: 'image/png' })
}

export type Result = { ok: true } | { ok: false; error: string }
const refused = (error: string): Result => ({ ok: false, error })

/** What the slide shows in the marked area, as a picture for any program. */
export async function copyMergedSelection(): Promise<Result> {
  const { selection, ground } = readGround()
  if (!selection) return refused('Nothing selected.')
  if (!ground) return refused('Select an image layer to use this selection.')
  try {
    const coverage = await rasterizeSelectionOnCanvas(selection, ground)
    const area = coverageBounds(coverage)
    if (!area) return refused('Nothing selected.')
    const options = { format: 'png', quality: 100, scale: 1, transparent: false } as const
    const slide = await useEditorStore.getState().renderQuickExportImage(options)
    if (!('ClipboardItem' in globalThis)) return refused("This browser can't write images to the clipboard.")
    const picture = await cropWithSelectionAlpha(slide, area, coverage)
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': picture })])
    return { ok: true }
  } catch (error) {
    return refused((error instanceof Error && error.message) || 'Could not copy this selection.')
  }
}

/** Marks the rest of the layer's picture instead. */
export async function invertSelection(): Promise<void> {
  const { selection, ground } = readGround()
  if (!selection || !ground) return
  const coverage = await rasterizeSelectionInImage(selection, ground).catch(() => null)
  if (!coverage) return toastService.error('Select an image layer to invert this selection.')
  const alpha = coverage.alpha.map((value) => 255 - value)
  if (pixelSelectionStore.getSelection() === selection)
    pixelSelectionStore.setSelection({
      layerId: selection.layerId,
      ops: [],
      feather: 0,
      expand: 0,
      raster: { ...coverage, alpha },
    })
}

const noPicture = 'Select an image layer to use this selection.'

/** Runs on what is marked of the layer's picture, and makes a sentence of whatever goes wrong. */
async function withMarkedPixels(work: (marked: Coverage, layer: Layer) => Promise<void>): Promise<Result> {
  const { selection, ground } = readGround()
  const isStillOpen = watchOpenSlide()
  try {
    const marked = selection && ground && (await rasterizeSelectionInImage(selection, ground))
    if (!marked) return refused(noPicture)
    if (!isStillOpen()) return refused(leftSlideText)
    await work(marked, ground.layer)
    return { ok: true }
  } catch (error) {
    return refused((error instanceof Error && error.message) || 'Could not add this selection to the mask.')
  }
}

export const paintSelectionIntoMask = (mode: MergeMode): Promise<Result> =>
  withMarkedPixels(async (marked, { id }) => {
    const target = prepareMaskTarget(id)
    await commitMaskBitmap(target, await buildWandMaskBitmap(target, marked, mode))
  })

export const removeSelection = (): Promise<Result> =>
  withMarkedPixels(async (marked, layer) => {
    if (!coverageBounds(marked)) throw new Error('Nothing of this picture is selected.')
    await (await import('../../pictureTools/hostedTools.ts')).removeFromPicture(layer, marked)
  })

/** The copy comes onto the slide with its mask: one undo step, and none when it fails. */
export const cutOutSelection = (): Promise<Result> =>
  withMarkedPixels(async (marked, layer) => {
    const isStillOpen = watchOpenSlide()
    const bitmap = await buildWandMaskBitmap(
      { placement: getLayerImageFill(layer)!, base: 0, emptyContribution: true },
      marked,
      'reveal',
    )
    const picture = isStillOpen() && (await storeMaskBitmapAsset(bitmap, 'mask-selection'))
    if (!picture || !isStillOpen()) throw new Error(leftSlideText)
    const mask = {
      ...createMask('texture', 'Cutout', { textureSource: maskTextureSource(picture) }),
      id: generateUuid(),
    }
    const { tier: _ofTheOriginal, isMaskSourceFor: _alsoOfIt, ...copy } = withFreshFillIds(structuredClone(layer))
    useEditorStore.getState().addLayer({ ...copy, name: `${layer.name} cutout`, locked: false, masks: [mask] })
  })
