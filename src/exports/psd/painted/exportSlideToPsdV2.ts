import { writePsd, type Layer as PsdLayer } from 'ag-psd'
import type { ResolverContext } from '../../../fills/resolveValue.ts'
import { computeLayerCanvasBounds, getCanvasMatrix } from '../../../geometry/canvasPlace.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { LayerTree } from '../../../layers/layerTree.ts'
import type { Size } from '../../../layers/mask.ts'
import { getCurrentProjectService } from '../../../services/projectFolder/project/ProjectService.ts'
import { holdersOf } from '../../../services/proPresenter/design/convertDesign.ts'
import { withRowsAsEffects } from '../effectRows.ts'
import { createDrawnTree, type PsdOptions, type PsdSlide } from '../exportSlideToPsd.ts'
import { isHolder } from '../isolation.ts'
import { buildPsdLayerEffects } from '../layerEffects.ts'
import { folderLookOf, lookOf, paintedPart } from '../layerRecords.ts'
import { textDataOf } from '../textData.ts'
import { vectorDataOf } from '../vectorData.ts'
import { toCanvasCompositeOperation } from '../vocabulary.ts'
import { paintLayer, type LoadImage, type Pen } from './painters.ts'

interface Work {
  tree: LayerTree
  size: Size
  includeEffects: boolean
  values: ResolverContext
  /** The finished picture, so far. */
  composite: Pen
}

const newPen = ({ width, height }: Size): Pen =>
  new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!
const pixelsOf = (pen: Pen) => pen.getImageData(0, 0, pen.canvas.width, pen.canvas.height)

const loadImage: LoadImage = async ({ assetHash, src }) => {
  const picture = new Image()
  picture.crossOrigin = 'anonymous'
  try {
    picture.src = (assetHash && (await getCurrentProjectService()?.assetService.getAssetUrl(assetHash))) || src || ''
    await picture.decode()
    return picture
  } catch (error) {
    console.warn('[PSD Export V2] Failed to load image from URL:', picture.src.slice(0, 80), error)
    return null
  }
}

function addToComposite({ canvas }: Pen, { opacity, blendMode }: Layer, composite: Pen): void {
  composite.globalAlpha = opacity
  composite.globalCompositeOperation = toCanvasCompositeOperation(blendMode)
  composite.drawImage(canvas, 0, 0)
}

const buildPsdLayerEffectsV2 = (layer: Layer, values: ResolverContext) =>
  buildPsdLayerEffects(withRowsAsEffects(layer), values)

/** The layer's record, then those that are clipped to it. `isShown`: nothing around it is hidden. */
async function buildPsdLayerRecordV2(layer: Layer, work: Work, isShown: boolean): Promise<PsdLayer[]> {
  const { tree, values } = work
  if (layer.type === 'adjustment' || layer.isMaskSourceFor?.length) return []
  const pen = newPen(work.size)
  pen.setTransform(...getCanvasMatrix(layer, tree))
  await paintLayer(pen, layer, loadImage)
  if (isShown && layer.visible) addToComposite(pen, layer, work.composite)
  const children = await recordsOfAll(tree.childrenOf(layer.id), work, isShown && layer.visible)
  const effects = work.includeEffects ? buildPsdLayerEffectsV2(layer, values) : undefined
  if (isHolder(layer)) return [{ ...folderLookOf(layer, effects), children }]
  const { left, top, right, bottom } = computeLayerCanvasBounds(layer, [...tree.byId.values()])
  const text = textDataOf(layer, tree, values)
  return [
    {
      ...lookOf(layer.name, layer),
      ...(effects && { effects }),
      left,
      top,
      right,
      bottom,
      ...paintedPart(pixelsOf(pen)),
      ...(text && { text }),
      // Outlines are given in the slide's space only.
      ...(!holdersOf(layer, tree).some(({ type }) => type === 'frame') && vectorDataOf(layer, values)),
    },
    ...children.map((child) => ({ ...child, clipping: true })),
  ]
}
async function recordsOfAll(layers: readonly Layer[], work: Work, isShown: boolean): Promise<PsdLayer[]> {
  const records: PsdLayer[] = []
  for (const layer of layers) records.push(...(await buildPsdLayerRecordV2(layer, work, isShown)))
  return records
}

/** Without the engine, and plainer: texts can be edited but have no pixels, and nothing is masked. */
export async function exportSlideToPsdV2(
  slide: PsdSlide,
  { includeEffects = true, values = {} }: PsdOptions = {},
): Promise<Blob> {
  const { layers, canvasSize: size, backgroundEnabled, backgroundColor } = slide
  const [tree, composite] = [createDrawnTree(layers), newPen(size)]
  const ground: PsdLayer[] = []
  if (backgroundEnabled && backgroundColor) {
    composite.fillStyle = backgroundColor
    composite.fillRect(0, 0, size.width, size.height)
    ground.push({ name: 'Slide background', imageData: pixelsOf(composite) })
  }
  const topLevelLayers = tree.parentsFirst.filter((layer) => !tree.parentOf(layer))
  const children = [
    ...ground,
    ...(await recordsOfAll(topLevelLayers, { tree, size, includeEffects, values, composite }, true)),
  ]
  const { width, height } = size
  const bytes = writePsd({ width, height, children, imageData: pixelsOf(composite) }, { noBackground: true })
  return new Blob([bytes], { type: 'image/vnd.adobe.photoshop' })
}
