import type { ImportedSlide } from '../../hooks/editorStore/legacy/importedSlides.ts'
import { getMimeTypeFromFilename } from '../../services/projectFolder/assets/mediaTypes.ts'
import { openArchive } from '../../services/projectFolder/packages/archive.ts'
import { DeckPackage, type DeckPart } from './deckPackage.ts'
import type { SlideContext } from './slideContext.ts'
import { mapSlideToLayers } from './slideLayers.ts'
import { childrenOf, find, numberOf } from './xml.ts'

export interface SlideImportResult {
  slides: ImportedSlide[]
  /** By their path in the package, which is what layers have as their picture's `src`. */
  assets: Map<string, Blob>
  warnings?: string[]
}
const shorterSide = 1080

function measure({ root }: DeckPart) {
  const size = find(root, 'p:sldSz')
  const [width, height] = [numberOf(size, 'cx'), numberOf(size, 'cy')]
  const [across, down] = width > 0 && height > 0 ? [width, height] : [12_192_000, 6_858_000]
  const scale = shorterSide / Math.min(across, down)
  return { scale, canvasSize: { width: Math.round(across * scale), height: Math.round(down * scale) } }
}

function slidePaths({ root, relationships }: DeckPart, warnings: string[]): string[] {
  return childrenOf(find(root, 'p:sldIdLst'), 'p:sldId').flatMap(({ attributes: { 'r:id': id } }) => {
    const path = id && relationships.get(id)?.path
    if (id && !path) warnings.push(`presentation.xml references ${id} which is not in its .rels`)
    return path || []
  })
}

async function readSlide(
  deck: DeckPackage,
  [presentation, slide]: [DeckPart, DeckPart],
  calls: Pick<SlideContext, 'resolvePicture' | 'warn'>,
): Promise<ImportedSlide> {
  const { scale, canvasSize } = measure(presentation)
  const layout = await deck.related(slide, 'slideLayout')
  const master = await deck.related(layout, 'slideMaster')
  const theme = find((await deck.related(master, 'theme'))?.root, 'a:themeElements')
  const defaultTextStyle = find(presentation.root, 'p:defaultTextStyle')
  const layers = mapSlideToLayers(canvasSize, { slide, layout, master, theme, defaultTextStyle, scale, ...calls })
  const color = layers.find(({ tier }) => tier === 'background')?.shape?.fill
  return { canvasSize, layers, backgroundColor: color ?? '#000000' }
}

/** Fails only when the file is no archive; whatever else is wrong becomes a warning. */
export async function parsePptx(file: Blob): Promise<SlideImportResult> {
  const archive = await openArchive(new Uint8Array(await file.arrayBuffer())).catch(() => {
    throw new Error("This file can't be opened. It may be damaged, protected by a password or not yet downloaded.")
  })
  const deck = new DeckPackage(archive)
  const [slides, assets, warnings] = [[] as ImportedSlide[], new Map<string, Blob>(), [] as string[]]
  const presentation = await deck.part('ppt/presentation.xml')
  if (!presentation) return { slides, assets, warnings: ['ppt/presentation.xml not found — file is not a valid .pptx'] }
  const [names, pictures] = [new Set(archive.names), new Set<string>()]
  const resolvePicture = ({ relationships }: DeckPart, id: string) => {
    const path = relationships.get(id)?.path
    if (!path || !names.has(path)) return undefined
    pictures.add(path)
    return path
  }
  for (const [index, path] of slidePaths(presentation, warnings).entries()) {
    const slide = await deck.part(path)
    const warn = (warning: string) => void warnings.push(`slide ${index + 1}: ${warning}`)
    if (!slide) warnings.push(`slide part not found: ${path}`)
    else
      slides.push({
        name: `Slide ${index + 1}`,
        ...(await readSlide(deck, [presentation, slide], { resolvePicture, warn })),
      })
  }
  for (const path of pictures) {
    const bytes = await archive.read(path).catch(() => null)
    if (bytes) assets.set(path, new Blob([bytes as Uint8Array<ArrayBuffer>], { type: getMimeTypeFromFilename(path) }))
  }
  return { slides, assets, ...(warnings.length && { warnings }) }
}
