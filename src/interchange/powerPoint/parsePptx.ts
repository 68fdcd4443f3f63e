import type { ImportedSlide } from '../../hooks/editorStore/legacy/importedSlides.ts'
import type { Layer } from '../../layers/layer.ts'
import { getMimeTypeFromFilename } from '../../services/projectFolder/assets/mediaTypes.ts'
import { openArchive } from '../../services/projectFolder/packages/archive.ts'
import { DeckPackage, type DeckPart } from './deckPackage.ts'
import type { SlideContext } from './slideContext.ts'
import { mapSlideToLayers } from './slideLayers.ts'
import { childrenOf, find, isOff, numberOf, type Maybe } from './xml.ts'
import { noteLoss, type Losses, type SlideImportResult } from '../decks/slideImport.ts'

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

const hasWords = (element: Maybe): boolean =>
  element?.tag === 'a:t' ? element.text.trim() !== '' : (element?.children.some(hasWords) ?? false)
/** Page numbers and the like, which every page of notes has. */
const furniture = ['sldNum', 'dt', 'hdr', 'ftr']
const hasNotes = (notes: DeckPart | undefined) =>
  childrenOf(find(notes?.root, 'p:cSld', 'p:spTree'), 'p:sp').some((shape) => {
    const { type = '' } = find(shape, 'p:nvSpPr', 'p:nvPr', 'p:ph')?.attributes ?? {}
    return !furniture.includes(type) && hasWords(shape)
  })

async function readSlide(
  deck: DeckPackage,
  [presentation, slide]: [DeckPart, DeckPart],
  calls: Pick<SlideContext, 'slideNumber' | 'resolvePicture' | 'warn'>,
): Promise<ImportedSlide> {
  const { scale, canvasSize } = measure(presentation)
  if (isOff(slide.root.attributes['show'])) calls.warn('is hidden in the deck', 'hidden slides are shown')
  if (hasNotes(await deck.related(slide, 'notesSlide'))) calls.warn('has notes; skipped', 'notes are left out')
  const layout = await deck.related(slide, 'slideLayout')
  const master = await deck.related(layout, 'slideMaster')
  const theme = find((await deck.related(master, 'theme'))?.root, 'a:themeElements')
  const defaultTextStyle = find(presentation.root, 'p:defaultTextStyle')
  const standIns = new Set<Layer>()
  const parts = { slide, layout, master, theme }
  const layers = mapSlideToLayers(canvasSize, { ...parts, defaultTextStyle, scale, standIns, ...calls })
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
  const losses: Losses = new Map()
  const [names, pictures] = [new Set(archive.names), new Set<string>()]
  const resolvePicture = ({ relationships }: DeckPart, id: string) => {
    const path = relationships.get(id)?.path
    if (!path || !names.has(path)) return undefined
    pictures.add(path)
    return path
  }
  for (const [index, path] of slidePaths(presentation, warnings).entries()) {
    const slide = await deck.part(path)
    const warn = (warning: string, loss = 'damaged elements are left out') => {
      warnings.push(`slide ${index + 1}: ${warning}`)
      noteLoss(losses, loss, index + 1)
    }
    if (!slide) {
      warnings.push(`slide part not found: ${path}`)
      noteLoss(losses, 'damaged slides are left out', index + 1)
    } else
      slides.push({
        name: `Slide ${index + 1}`,
        ...(await readSlide(deck, [presentation, slide], { slideNumber: index + 1, resolvePicture, warn })),
      })
  }
  for (const path of pictures) {
    const bytes = await archive.read(path).catch(() => null)
    if (bytes) assets.set(path, new Blob([bytes as Uint8Array<ArrayBuffer>], { type: getMimeTypeFromFilename(path) }))
  }
  return { slides, assets, ...(warnings.length && { warnings, losses }) }
}
