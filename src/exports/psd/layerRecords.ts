import type { Layer as PsdLayer, LayerEffectsInfo, LayerMaskData } from 'ag-psd'
import type { Fill } from '../../fills/fill.ts'
import { resolveColorRef, type ResolverContext } from '../../fills/resolveValue.ts'
import { computeLayerCanvasBounds } from '../../geometry/canvasPlace.ts'
import { getLayerFills, withLayerFills } from '../../layers/fillLists.ts'
import type { Layer } from '../../layers/layer.ts'
import type { LayerTree } from '../../layers/layerTree.ts'
import type { Size } from '../../layers/mask.ts'
import { needsContainer } from '../../renderer/assembly/drawnLayers.ts'
import { getShapeStrokes, getVectorStrokes, isStrokeShown } from '../../renderer/geometry/strokeSpec.ts'
import { enabledShadows, hasGroupStack } from '../../services/proPresenter/design/analyzeLayer.ts'
import { holdersOf } from '../../services/proPresenter/design/convertDesign.ts'
import { paintedBounds } from '../paintedPixels.ts'
import { withRowsAsEffects } from './effectRows.ts'
import { isHolder, isolate, keepsMask, maskSheet } from './isolation.ts'
import { buildPsdLayerEffects } from './layerEffects.ts'
import { textDataOf } from './textData.ts'
import { vectorDataOf } from './vectorData.ts'
import { psdGradient, toPsdBlendMode } from './vocabulary.ts'

export interface PsdWork {
  tree: LayerTree
  size: Size
  /** Else effects go into the pixels. */
  includeEffects: boolean
  values: ResolverContext
  /** At the document's size, clear where they don't paint. */
  draw(layers: readonly Layer[]): Promise<ImageData>
}

export const lookOf = (name: string, { type, visible, opacity, blendMode }: Layer | Fill): PsdLayer => ({
  name,
  hidden: visible === false,
  // Slides never fade a group as a whole.
  opacity: type === 'group' ? 1 : (opacity ?? 1),
  blendMode: toPsdBlendMode(blendMode),
})

/** Cut to what is painted; nothing when that is nothing. */
export function paintedPart(whole: ImageData | null): PsdLayer {
  const painted = whole && paintedBounds(whole)
  if (!painted) return {}
  const { x: left, y: top, width, height } = painted
  const data = new Uint8ClampedArray(width * height * 4)
  for (let row = 0; row < height; row++) {
    const start = ((top + row) * whole.width + left) * 4
    data.set(whole.data.subarray(start, start + width * 4), row * width * 4)
  }
  return { left, top, right: left + width, bottom: top + height, imageData: { width, height, data } }
}
const pixelsOf = async (layers: Layer[] | null, work: PsdWork) => paintedPart(layers && (await work.draw(layers)))

async function buildGroupMaskCanvas(group: Layer, work: PsdWork): Promise<LayerMaskData> {
  const { width, height, data: drawn } = await work.draw(maskSheet(work.tree, group, work.size))
  const data = new Uint8ClampedArray(drawn.length).fill(255)
  for (let at = 0; at < data.length; at += 4) data.fill(drawn[at + 3]!, at, at + 3)
  return { left: 0, top: 0, right: width, bottom: height, defaultColor: 0, imageData: { width, height, data } }
}

/** The gradient maps and textures at the top of its fills. They would act on strokes too, so not where there are any. */
function splitFillsOf(layer: Layer): Fill[] {
  const strokes = [...getShapeStrokes(layer), ...getVectorStrokes(layer), ...(layer.text?.strokes ?? [])]
  const fills = strokes.some(isStrokeShown) || isHolder(layer) ? [] : getLayerFills(layer)
  const stays = (fill: Fill, index: number) =>
    !fills.slice(0, index).some(({ visible }) => visible) ||
    (fill.scope ?? 'glyph') !== 'glyph' ||
    !['gradient-map', 'image'].includes(fill.type)
  return fills.slice(fills.findLastIndex(stays) + 1)
}
const withFills = (layer: Layer, fills: Fill[]): Layer => ({ ...layer, ...withLayerFills(layer, fills) })

interface GradientMap {
  stops?: { position?: number; color: string; colorRef?: unknown }[]
  reversed?: boolean
}
async function splitFillRecord(layer: Layer, fill: Fill, work: PsdWork): Promise<PsdLayer> {
  if (fill.type === 'image') {
    const texture = withFills({ ...layer, effects: undefined }, [
      { ...fill, visible: true, opacity: 1, blendMode: 'normal' },
    ])
    return {
      ...lookOf(`${layer.name} texture`, fill),
      clipping: true,
      ...(await pixelsOf(isolate(work.tree, texture), work)),
    }
  }
  const { stops = [], reversed = false } = (fill.gradientMap ?? {}) as GradientMap
  const gradient = psdGradient(
    stops.map(({ position = 0, color, colorRef }) => ({
      location: position,
      color: resolveColorRef(colorRef, color, work.values),
    })),
  )
  return {
    ...lookOf(`${layer.name} gradient map`, fill),
    clipping: true,
    adjustment: { ...gradient, type: 'gradient map', name: '', gradientType: 'solid', reverse: reversed },
  }
}

/** The layer's own record, then those of its fills that are clipped to it. */
async function buildPsdLayerRecords(given: Layer, work: PsdWork, inside: readonly Layer[] = []): Promise<PsdLayer[]> {
  const { tree, values } = work
  const styled = withRowsAsEffects(given)
  const effects = work.includeEffects ? buildPsdLayerEffects(styled, values) : undefined
  const layer = effects ? styled : given
  const splitFills = splitFillsOf(layer)
  const base = splitFills.length ? withFills(layer, getLayerFills(layer).slice(0, -splitFills.length)) : layer
  const drawn = await pixelsOf(isolate(tree, effects ? { ...base, effects: undefined } : base, inside), work)
  const { left, top, right, bottom } = computeLayerCanvasBounds(layer, [...tree.byId.values()])
  const isCut = holdersOf(layer, tree).some(
    (one) => one.type === 'frame' || (one.masks?.length && !keepsMask(one, tree)),
  )
  const hasBakedEffects = !effects && (enabledShadows(layer).length || buildPsdLayerEffects(layer, values))
  // After the drawing, which has loaded its fonts.
  const text = layer.type === 'text' ? textDataOf(base, tree, values) : undefined
  const records: PsdLayer[] = [
    {
      ...lookOf(layer.name, layer),
      left,
      top,
      right,
      bottom,
      ...drawn,
      ...(effects && { effects }),
      ...(text && { text }),
      ...(!isCut && !hasBakedEffects && vectorDataOf(base, values)),
    },
  ]
  for (const fill of splitFills) records.push(await splitFillRecord(layer, fill, work))
  return records
}

export function folderLookOf(holder: Layer, effects: LayerEffectsInfo | undefined): PsdLayer {
  const look = { ...lookOf(holder.name, holder), opened: !holder.collapsed, ...(effects && { effects }) }
  const isOnePicture = holder.type === 'frame' || effects || (look.blendMode !== 'normal' && needsContainer(holder))
  // What lies in other groups blends with all that lies below.
  return isOnePicture ? look : { ...look, blendMode: 'pass through' }
}

async function folderOf(holder: Layer, work: PsdWork): Promise<PsdLayer> {
  const [surface] =
    holder.type === 'frame'
      ? await buildPsdLayerRecords({ ...holder, visible: true, opacity: 1, blendMode: 'normal' }, work)
      : []
  const inside = await exportLayers(work.tree.childrenOf(holder.id), work)
  const effects = holder.type === 'group' && work.includeEffects ? buildPsdLayerEffects(holder, work.values) : undefined
  return {
    ...folderLookOf(holder, effects),
    children: surface?.imageData ? [surface, ...inside] : inside,
    ...(keepsMask(holder, work.tree) && { mask: await buildGroupMaskCanvas(holder, work) }),
  }
}

async function exportLayerSubtree(layer: Layer, work: PsdWork): Promise<PsdLayer[]> {
  // Its fills and strokes follow the outline of all that it holds.
  if (hasGroupStack(layer)) return buildPsdLayerRecords(layer, work, work.tree.descendantsOf([layer.id]))
  if (isHolder(layer)) return [await folderOf(layer, work)]
  const records = await buildPsdLayerRecords(layer, work)
  for (const child of work.tree.childrenOf(layer.id))
    for (const record of await buildPsdLayerRecords(child, work)) records.push({ ...record, clipping: true })
  return records
}

/** Bottom first. Adjustments and the hidden sources of masks show only in what they do to others. */
export async function exportLayers(layers: readonly Layer[], work: PsdWork): Promise<PsdLayer[]> {
  const records: PsdLayer[] = []
  for (const layer of layers)
    if (layer.type !== 'adjustment' && (layer.visible || !layer.isMaskSourceFor?.length))
      records.push(...(await exportLayerSubtree(layer, work)))
  return records
}
