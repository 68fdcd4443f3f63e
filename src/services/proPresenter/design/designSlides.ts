import type { Layer } from '../../../layers/layer.ts'
import { createLayerTree } from '../../../layers/layerTree.ts'
import { hexOfColor, parseHexColor } from '../colors.ts'
import type { Box, ProPresenterImageLayer, ProPresenterSlideInput } from '../writing/buildInput.ts'
import type { MediaStore } from '../writing/mediaStores.ts'
import { showingOnly, type DesignSource, type ProPresenterExportDesign } from './convertDesign.ts'

/** Draws for an export. The render engine lies outside this folder, and behind this. */
export interface DesignPainter {
  /** The whole slide; as PNG it is clear where neither layers nor `background` paint. */
  whole(layers: readonly Layer[], design: DesignSource, background?: DesignSource['background']): Promise<Blob>
  /** Cut to what is seen of them; null when that is nothing. */
  cutOut(layers: readonly Layer[], design: DesignSource): Promise<{ blob: Blob; bounds: Box } | null>
}
export interface SlideWork {
  presentationName: string
  painter: DesignPainter
  store: MediaStore
  /**
   * Backgrounds that are drawn already, without any text, by the id of their design. With them no background is drawn
   * here, and a text that ProPresenter can't draw lies over it as a picture.
   */
  flattenedImages?: ReadonlyMap<string, { picture: Blob; baseName?: string }>
  /** Such a text then stays in the presentation too, unseen, for stage displays and the search. */
  keepsBakedTexts?: boolean
}

/** Black is what ProPresenter shows anyway, and leaving it out lets the operator put a video behind the slide. */
function paintedBackground({ background = {} }: DesignSource): DesignSource['background'] {
  const color = parseHexColor(background.color)
  const isColored = color !== undefined && color.alpha > 0 && hexOfColor(color) !== '#000000'
  return isColored || background.url ? background : undefined
}

async function drawBackground(design: ProPresenterExportDesign, apart: Set<string>, work: SlideWork) {
  if (work.flattenedImages) return work.flattenedImages.get(design.id)
  const background = paintedBackground(design)
  const layers = showingOnly(design.layers, ({ id }) => !apart.has(id))
  if (!layers && !background?.url) return undefined
  return { picture: await work.painter.whole(layers ?? [], design, background), baseName: undefined }
}

async function drawPicture(
  design: DesignSource,
  name: string,
  ids: string[],
  work: SlideWork,
): Promise<ProPresenterImageLayer[]> {
  const layers = showingOnly(design.layers, ({ id }) => ids.includes(id))
  const drawn = layers && (await work.painter.cutOut(layers, design))
  if (!drawn) return []
  const address = await work.store(drawn.blob, [work.presentationName, name])
  return [{ name, ...drawn.bounds, ...address }]
}

/** Draws and stores the slide's pictures, one after the other. */
export async function slideOfDesign(
  design: ProPresenterExportDesign,
  work: SlideWork,
): Promise<ProPresenterSlideInput> {
  const { name, sectionName = name, notes, dimensions } = design
  const tree = createLayerTree(design.layers)
  const texts = design.texts.filter(({ needsBaking }) => !needsBaking || work.keepsBakedTexts)
  const apart = new Set(texts.map(({ layerId }) => layerId))
  const imageLayers: ProPresenterImageLayer[] = []
  for (const { layerId, text } of texts.filter(({ needsBaking }) => needsBaking))
    imageLayers.push(...(await drawPicture(design, text.name ?? 'Text', [layerId], work)))
  for (const layer of design.pictures) {
    const ids = [layer, ...tree.descendantsOf([layer.id])].map(({ id }) => id).filter((id) => !apart.has(id))
    imageLayers.push(...(await drawPicture(design, layer.name, ids, work)))
    for (const id of ids) apart.add(id)
  }
  const drawn = await drawBackground(design, apart, work)
  const pictureName = drawn?.baseName ? { exactly: drawn.baseName } : [work.presentationName, name || design.id]
  const background = drawn
    ? { backgroundMedia: await work.store(drawn.picture, pictureName) }
    : { backgroundColor: paintedBackground(design)?.color }
  const textLayers = texts.map(({ text, needsBaking }) => (needsBaking ? { ...text, opacity: 0 } : text))
  return { name, sectionName, notes, slideData: { ...dimensions, textLayers, imageLayers, ...background } }
}
