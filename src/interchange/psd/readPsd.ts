import { readPsd, type Psd, type Layer as PsdLayer } from 'ag-psd'
import type { Size } from '../../layers/mask.ts'
import { walkPsdLayers, type DesignPart, type Walk } from './psdLayers.ts'
import type { PsdPictures } from './psdPictures.ts'
import { boxOfEdges, psdColorToHex, type Box } from './psdValues.ts'

export type OnProgress = (message: string, percentage: number) => void
export interface PsdDesign {
  id: string
  name: string
  dimensions: Size
  layers: DesignPart[]
  background?: { color: string }
}
export interface DesignImportManifest {
  name: string
  /** One for each artboard; one for a document without any. */
  designs: PsdDesign[]
  pictures: PsdPictures
  /** Names of the layers that are in no design. */
  leftOut: string[]
}
interface Board {
  name: string
  canvas: Box
  layers: readonly PsdLayer[]
  idPrefix: string
  color?: string
}

export const psdBaseName = (fileName: string): string => fileName.replace(/\.ps[db]$/i, '').trim() || 'Design'

function paperColor({ backgroundType = 1, color }: NonNullable<PsdLayer['artboard']>): string | undefined {
  // The third kind is transparent.
  return { 1: '#ffffff', 2: '#000000', 4: psdColorToHex(color) }[backgroundType]
}

function boardsOf({ width, height, children = [], imageData }: Psd, name: string): Board[] {
  const artboards = children
    .filter(({ artboard }) => artboard)
    .map(({ name: own, artboard, children: layers = [] }, at): Board => {
      const canvas = boxOfEdges(artboard!.rect)
      return { name: own || name, canvas, layers, idPrefix: `ab${at}_`, color: paperColor(artboard!) }
    })
  if (artboards.length) return artboards
  // A flattened document has only its finished picture.
  const layers = children.length ? children : [{ name, right: width, bottom: height, imageData }]
  return [{ name, canvas: { x: 0, y: 0, width, height }, layers, idPrefix: '' }]
}

function parse(bytes: ArrayBuffer): Psd {
  const options = { useImageData: true, skipThumbnail: true }
  const psd = readPsd(bytes, { ...options, skipCompositeImageData: true })
  return psd.children?.length ? psd : readPsd(bytes, options)
}

export async function readPsdToManifest(
  bytes: ArrayBuffer,
  fileName: string,
  onProgress?: OnProgress,
): Promise<DesignImportManifest> {
  onProgress?.('Parsing PSD file...', 5)
  const psd = parse(bytes)
  const manifest: DesignImportManifest = { name: psdBaseName(fileName), designs: [], pictures: new Map(), leftOut: [] }
  const { pictures, leftOut } = manifest
  const shared = { pictures, leftOut, linkedFiles: psd.linkedFiles ?? [], globalLight: psd.imageResources?.globalAngle }
  const boards = boardsOf(psd, manifest.name)
  // What lies beside the artboards belongs to no design.
  const beside = boards[0]!.idPrefix ? psd.children!.filter(({ artboard, hidden }) => !artboard && !hidden) : []
  leftOut.push(...beside.map(({ name = '' }) => name))
  for (const [at, { name, canvas, layers, idPrefix, color }] of boards.entries()) {
    const step = idPrefix ? `Processing artboard "${name}" (${at + 1}/${boards.length})...` : 'Extracting layers...'
    onProgress?.(step, 20 + (at / boards.length) * 60)
    const walk: Walk = { ...shared, idPrefix, canvas, parts: [] }
    await walkPsdLayers(layers, walk)
    const onBoard = (box: Box) => ({ ...box, x: box.x - canvas.x, y: box.y - canvas.y })
    manifest.designs.push({
      id: `design_${at}`,
      name,
      dimensions: { width: canvas.width, height: canvas.height },
      layers: walk.parts.map((part) => ({ ...part, bounds: onBoard(part.bounds) })),
      ...(color && { background: { color } }),
    })
  }
  return manifest
}
