import { readPsd, type Psd, type Layer as PsdLayer } from 'ag-psd'
import type { Size } from '../../layers/mask.ts'
import { listFontFallbacks } from './psdFonts.ts'
import { walkPsdLayers, type DesignPart, type Walk } from './psdLayers.ts'
import type { PsdPictures } from './psdPictures.ts'
import { boxOfEdges, psdColorToHex, type Box } from './psdValues.ts'
import { withCutOuts, withFadedMembers } from './psdLooks.ts'

export type OnProgress = (message: string, percentage: number) => void
export interface PsdDesign {
  id: string
  name: string
  dimensions: Size
  layers: DesignPart[]
  background?: { color: string }
}
export interface DesignImportManifest {
  formatVersion: '2.0'
  schema: 'single_artboard' | 'multi_artboard'
  generatedAt: string
  document: { id: string; name: string; dimensions: Size }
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
  const [pictures, leftOut]: [PsdPictures, string[]] = [new Map(), []]
  const name = psdBaseName(fileName)
  const shared = { pictures, leftOut, linkedFiles: psd.linkedFiles ?? [], globalLight: psd.imageResources?.globalAngle }
  const boards = boardsOf(psd, name)
  const designs: PsdDesign[] = []
  // What lies beside the artboards belongs to no design.
  const beside = boards[0]!.idPrefix ? psd.children!.filter(({ artboard, hidden }) => !artboard && !hidden) : []
  leftOut.push(...beside.map(({ name = '' }) => name))
  for (const [at, board] of boards.entries()) {
    const { canvas, layers, idPrefix, color } = board
    const step = idPrefix
      ? `Processing artboard "${board.name}" (${at + 1}/${boards.length})...`
      : 'Extracting layers...'
    onProgress?.(step, 20 + (at / boards.length) * 60)
    const walk: Walk = { ...shared, idPrefix, canvas, parts: [] }
    await walkPsdLayers(layers, walk)
    const onBoard = (box: Box) => ({ ...box, x: box.x - canvas.x, y: box.y - canvas.y })
    designs.push({
      id: `design_${at}`,
      name: board.name,
      dimensions: { width: canvas.width, height: canvas.height },
      layers: withCutOuts(withFadedMembers(walk.parts)).map((part) => ({ ...part, bounds: onBoard(part.bounds) })),
      ...(color && { background: { color } }),
    })
  }
  onProgress?.('Building manifest...', 85)
  const manifest: DesignImportManifest = {
    formatVersion: '2.0',
    schema: designs.length > 1 ? 'multi_artboard' : 'single_artboard',
    generatedAt: new Date().toISOString(),
    document: { id: `psd_${Date.now()}`, name, dimensions: { width: psd.width, height: psd.height } },
    designs,
    pictures,
    leftOut,
  }
  logFontFallbacks(manifest).catch((error: unknown) => console.warn('[PSD Reader] Fonts were not checked:', error))
  return manifest
}

/** The editor itself asks about fonts that are missing, once the design is open. */
async function logFontFallbacks({ designs }: DesignImportManifest): Promise<void> {
  const texts = designs.flatMap(({ layers }) => layers.flatMap(({ content }) => content ?? []))
  const fonts = texts.flatMap(({ font, textRuns = [] }) => [font, ...textRuns.map((run) => run.font)])
  for (const fallback of await listFontFallbacks(fonts.flatMap((font) => font?.raw_name ?? []))) {
    const { requested, substituted, weight, style, reason } = fallback
    console.info(`[PSD Reader] Font fallback: "${requested}" → "${substituted}" ${weight} ${style} (${reason})`)
  }
}

export const importPsdFile = async (file: File, { onProgress }: { onProgress?: OnProgress } = {}) =>
  readPsdToManifest(await file.arrayBuffer(), file.name, onProgress)
