import type { ResolverContext } from '../../fills/resolveValue.ts'
import type { Layer } from '../../layers/layer.ts'
import { createLayerTree } from '../../layers/layerTree.ts'
import type { Size } from '../../layers/mask.ts'
import type { BundleTile, TileBox, TileBundle, TileFormatEntry } from '../../services/site/tileBundle.ts'
import { ancestorsOf, groupLayersIntoTiles, layersOfTile, tileRoleOf, type TileGroup } from './groupTiles.ts'
import type { TileCrop, TileRasterizer } from './tileRasterizer.ts'
import { buildTileTextInfo, loadGoogleFontServableCheck, type FontServable } from './tileText.ts'

interface TileVariant {
  layers: readonly Layer[]
  backgroundColor?: string | undefined
  backgroundEnabled?: boolean | undefined
}
export interface TileDesign {
  id: string
  variants: Record<string, TileVariant | undefined>
}
export interface TileExportFormat extends Size {
  id: string
  variantKey: string
}
export interface TileExportOptions {
  rasterizer: TileRasterizer
  designId?: string
  maxSide?: number
  webpQuality?: number
  liveText?: boolean
  resolverCtx?: ResolverContext | undefined
  assetPath?: (tile: BundleTile, formatId: string, contentHash: string) => string
  fontServable?: FontServable
  /** Texts whose words a page replaces: they are there also where the design has none in them. */
  isReplaced?: (tile: BundleTile) => boolean
}
export interface TileAsset {
  path: string
  bytes: Uint8Array
  contentHash: string
}
export interface TileExport {
  layers: TileBundle
  assets: TileAsset[]
  stats: { cells: number; rendered: number; reusedCrops: number }
}
interface FormatLayers extends TileExportFormat {
  layers: readonly Layer[]
  groups: Map<string, TileGroup>
}

const absent = { x: 0, y: 0, w: 0, h: 0, opacity: 0, present: false, visible: false, z: 0, blendMode: null }
const shown = { opacity: 1, present: true, visible: true }
const sharesOf = ({ x, y, w, h }: TileBox, { width, height }: Size): TileBox => ({
  x: x / width,
  y: y / height,
  w: w / width,
  h: h / height,
})

function listTiles(formats: readonly FormatLayers[], textOf: (layer: Layer) => BundleTile['text']): BundleTile[] {
  const tiles = new Map<string, BundleTile>()
  for (const { layer, layerIds } of formats.flatMap(({ groups }) => [...groups.values()])) {
    const { id, type: kind, name } = layer
    const role = tileRoleOf(layer)
    const tile = tiles.get(id) ?? { id, layerIds: [], kind, name: name || id, ...(role && { role }), perFormat: {} }
    if (kind === 'text' && layer.text) tile.text ??= textOf(layer)
    tiles.set(id, { ...tile, layerIds: [...new Set([...tile.layerIds, ...layerIds])] })
  }
  return [...tiles.values()]
}

/** What lies in a frame counts from the frame's corner. */
function textPlace(layer: Layer, format: FormatLayers): Partial<TileFormatEntry> {
  if (layer.type !== 'text' || !layer.text) return {}
  const frames = ancestorsOf(createLayerTree(format.layers), layer).filter(({ type }) => type === 'frame')
  const sum = (side: 'x' | 'y') => frames.reduce((total, frame) => total + frame[side], layer[side])
  const textBox = sharesOf({ x: sum('x'), y: sum('y'), w: layer.width, h: layer.height }, format)
  return { fittedFontSize: layer.text.fittedFontSize ?? layer.text.fontSize, textBox }
}

function createCutter(options: TileExportOptions) {
  const { rasterizer, resolverCtx, maxSide = 1920, webpQuality: quality = 0.85 } = options
  const { assetPath = (_tile, _format, hash) => `tiles/${hash}.webp` } = options
  const crops = new Map<string, TileCrop>()
  const assets = new Map<string, TileAsset>()
  const stats = { cells: 0, rendered: 0, reusedCrops: 0 }

  async function place(tile: BundleTile, format: FormatLayers): Promise<TileFormatEntry> {
    stats.cells++
    const group = format.groups.get(tile.id)
    if (!group) return absent
    const canvasSize = { width: format.width, height: format.height }
    const scale = Math.min(1, maxSide / Math.max(format.width, format.height))
    const renderSize = { width: Math.ceil(format.width * scale), height: Math.ceil(format.height * scale) }
    const layers = layersOfTile(format.layers, group)
    const key = JSON.stringify([tile.id, canvasSize, layers])
    stats[crops.has(key) ? 'reusedCrops' : 'rendered']++
    const crop = crops.get(key) ?? (await rasterizer.render(layers, { canvasSize, renderSize, quality, resolverCtx }))
    const entry = { ...absent, z: group.z, blendMode: group.blendMode, ...textPlace(group.layer, format) }
    if (!crop) return entry.textBox && options.isReplaced?.(tile) ? { ...entry, ...shown, ...entry.textBox } : entry
    crops.set(key, crop)
    const path = assetPath(tile, format.id, crop.contentHash)
    if (!assets.has(path)) assets.set(path, { path, bytes: crop.bytes, contentHash: crop.contentHash })
    return { ...entry, ...shown, ...sharesOf(crop.bbox, renderSize), src: path }
  }
  return { place, assets, stats }
}

function lendBoxes(tiles: readonly BundleTile[], formatId: string): void {
  const first = tiles.map(({ perFormat }) => perFormat[formatId]!).find(({ present }) => present)
  if (!first) return
  const { x, y, w, h } = first
  for (const { perFormat } of tiles)
    if (!perFormat[formatId]!.present) perFormat[formatId] = { ...perFormat[formatId]!, x, y, w, h }
}

/** Cuts a design into one picture for each of its pieces, so that a page can move them from format to format. */
export async function exportLayeredTile(
  design: TileDesign,
  formats: readonly TileExportFormat[],
  options: TileExportOptions,
): Promise<TileExport> {
  if (!options.rasterizer) throw new Error('exportLayeredTile: a TileRasterizer is required')
  if (!formats.length) throw new Error('exportLayeredTile: at least one format is required')
  const { liveText = false, designId = design.id, resolverCtx } = options
  const fontServable = options.fontServable ?? (liveText ? await loadGoogleFontServableCheck() : () => false)
  const cut = formats.map((format) => {
    const layers = design.variants[format.variantKey]?.layers ?? []
    return { ...format, layers, groups: new Map(groupLayersIntoTiles(layers).map((tile) => [tile.layer.id, tile])) }
  })
  const tiles = listTiles(cut, (layer) => buildTileTextInfo(layer, liveText, fontServable, resolverCtx))
  const { place, assets, stats } = createCutter(options)
  for (const format of cut) {
    for (const tile of tiles) tile.perFormat[format.id] = await place(tile, format)
    lendBoxes(tiles, format.id)
  }
  const sizes = formats.map(({ id, width: w, height: h, variantKey }) => {
    const { backgroundColor: background, backgroundEnabled } = design.variants[variantKey] ?? {}
    return { id, w, h, ...(background && backgroundEnabled !== false && { background }) }
  })
  return { layers: { version: 1, designId, formats: sizes, tiles }, assets: [...assets.values()], stats }
}
