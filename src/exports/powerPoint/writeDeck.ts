import { strFromU8, strToU8, unzipSync } from 'fflate'
import Deck from 'pptxgenjs'
import type { ResolverContext } from '../../fills/resolveValue.ts'
import type { Layer } from '../../layers/layer.ts'
import { createLayerTree } from '../../layers/layerTree.ts'
import { DEFAULT_CANVAS_SIZE } from '../../model/canvasFormats.ts'
import { packFiles } from '../../services/projectFolder/packages/archive.ts'
import { toDataUrl } from '../../services/projectFolder/storage/dataUrl.ts'
import { toBytes } from '../../services/projectFolder/storage/storageBackend.ts'
import { textNeedsGeometryFlatten, type ExportMode } from '../../services/proPresenter/design/analyzeLayer.ts'
import { convertDesign, showingOnly, type DesignSource } from '../../services/proPresenter/design/convertDesign.ts'
import type { DesignPainter } from '../../services/proPresenter/design/designSlides.ts'
import { withoutControls } from '../../text/controlCharacters.ts'
import type { ListAndCase } from '../../text/listsAndCase.ts'
import { addTextBox, inches, placeOf } from './textBox.ts'

export type Editability = 'flattened' | 'editable-text' | 'fully-editable'
export interface DeckRequest {
  name: string
  editability: Editability
  painter: DesignPainter
  values?: ResolverContext
  /** Before each slide; it may throw to end the export. */
  onSlide?: (index: number) => void
}
const modes: Record<Editability, ExportMode> = {
  flattened: 'non-editable',
  'editable-text': 'editable-text',
  'fully-editable': 'editable',
}
const deckType = 'application/vnd.openxmlformats-officedocument.presentationml.presentation'

const blobToDataUrl = async (picture: Blob) => toDataUrl(await toBytes(picture), picture.type)
/** PowerPoint puts the markers there itself. */
const withoutMarkers = (layer: Layer): Layer =>
  layer.text ? { ...layer, text: { ...layer.text, listStyle: undefined } } : layer

async function addSlide(deck: Deck, source: DesignSource, { editability, painter, values }: DeckRequest) {
  const slide = deck.addSlide()
  const tree = createLayerTree(source.layers)
  const design = convertDesign({ ...source, layers: source.layers.map(withoutMarkers) }, modes[editability], values)
  const apart = new Set(design.texts.map(({ layerId }) => layerId))
  const addPicture = async (ids: string[], altText: string) => {
    const layers = showingOnly(source.layers, ({ id }) => ids.includes(id))
    const drawn = layers && (await painter.cutOut(layers, source))
    if (drawn)
      slide.addImage({
        data: await blobToDataUrl(drawn.blob),
        ...placeOf(drawn.bounds),
        altText: withoutControls(altText),
      })
    return Boolean(drawn)
  }
  for (const layer of design.pictures.toReversed()) {
    const ids = [layer, ...tree.descendantsOf([layer.id])].map(({ id }) => id).filter((id) => !apart.has(id))
    await addPicture(ids, layer.name)
    for (const id of ids) apart.add(id)
  }
  for (const { layerId, text } of design.texts.toReversed()) {
    const layer = tree.byId.get(layerId)!
    const isPicture = textNeedsGeometryFlatten(layer) && (await addPicture([layerId], text.text))
    if (!isPicture) addTextBox(slide, text, (layer.text as ListAndCase).listStyle)
  }
  // Never clear: PowerPoint would show white there, and white words on it.
  const behind = await painter.whole(
    showingOnly(source.layers, ({ id }) => !apart.has(id)) ?? [],
    source,
    source.background ?? {},
  )
  slide.background = { data: await blobToDataUrl(behind), path: `background.${behind.type.split('/')[1]}` }
}

/** The library repeats a paragraph's properties before each of its runs, which the format doesn't allow. */
async function serialize(deck: Deck): Promise<Blob> {
  const written = (await deck.write({ outputType: 'uint8array' })) as Uint8Array
  const parts = unzipSync(written, { filter: ({ name }) => !name.endsWith('/') })
  for (const [path, bytes] of Object.entries(parts))
    if (/^ppt\/slides\/[^/]+\.xml$/.test(path))
      parts[path] = strToU8(strFromU8(bytes).replace(/(?<=<\/a:r>)<a:pPr.*?<\/a:pPr>/g, ''))
  return new Blob([await packFiles(parts)], { type: deckType })
}

/** Each design as a slide: what stays editable lies over a picture of all the rest. */
export async function writeDeck(designs: readonly DesignSource[], request: DeckRequest): Promise<Blob> {
  const deck = new Deck()
  const { width, height } = designs[0]?.dimensions ?? DEFAULT_CANVAS_SIZE
  deck.defineLayout({ name: 'CUSTOM', width: inches(width), height: inches(height) })
  Object.assign(deck, { layout: 'CUSTOM', title: withoutControls(request.name), subject: '', author: '', company: '' })
  for (const [index, design] of designs.entries()) {
    request.onSlide?.(index)
    await addSlide(deck, design, request)
  }
  return serialize(deck)
}
