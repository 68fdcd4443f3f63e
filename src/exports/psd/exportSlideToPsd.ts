import { writePsd, type Layer as PsdLayer } from 'ag-psd'
import type { ResolverContext } from '../../fills/resolveValue.ts'
import { layOutFrames } from '../../layers/frameLayout.ts'
import type { Layer } from '../../layers/layer.ts'
import { createLayerTree, type LayerTree } from '../../layers/layerTree.ts'
import { ensureSystemFontsLoaded } from '../../services/fonts/systemFonts.ts'
import type { ExportedSlide } from '../exportedSlides.ts'
import { renderSlideToBlob } from '../exportRender.ts'
import { readPixels } from '../paintedPixels.ts'
import { exportLayers } from './layerRecords.ts'

export type PsdSlide = Omit<ExportedSlide, 'slideId' | 'slideNumber' | 'slideName' | 'variantKey'>
export interface PsdOptions {
  /** As layer styles; else they go into the pixels. */
  includeEffects?: boolean
  values?: ResolverContext
  signal?: AbortSignal
}

/** With every layer where frames place it: the words of a file say their place themselves. */
export function createDrawnTree(layers: readonly Layer[]): LayerTree {
  const changed = layOutFrames(layers)
  return createLayerTree(changed.size ? layers.map((layer) => changed.get(layer.id) ?? layer) : layers)
}

/** One layer of the file for each of the slide, drawn by the engine so that it looks as it does there. */
export async function exportSlideToPsd(slide: PsdSlide, options: PsdOptions = {}): Promise<Blob> {
  const { includeEffects = true, values = {}, signal } = options
  const { layers, canvasSize: size, languageCode, backgroundEnabled, backgroundColor, backgroundUrl } = slide
  const { width, height } = size
  const background = { backgroundEnabled, backgroundColor, backgroundUrl }
  const draw = async (shown: readonly Layer[], behind: Partial<typeof background> = {}): Promise<ImageData> => {
    signal?.throwIfAborted()
    const look = { imageFormat: 'png', quality: 100, languageCode, ...behind } as const
    return readPixels(await renderSlideToBlob(shown, width, height, look))
  }
  await ensureSystemFontsLoaded()
  const tree = createDrawnTree(layers)
  const topLevelLayers = tree.parentsFirst.filter((layer) => !tree.parentOf(layer))
  for (const { id, parentId } of topLevelLayers.filter((layer) => layer.parentId))
    console.warn(`[psdOffscreenExport] layer ${id} has dangling parentId ${parentId}; exporting at root`)
  const ground: PsdLayer[] = backgroundEnabled
    ? [{ name: 'Slide background', imageData: await draw([], background) }]
    : []
  const children = [...ground, ...(await exportLayers(topLevelLayers, { tree, size, includeEffects, values, draw }))]
  const bytes = writePsd({ width, height, children, imageData: await draw(layers, background) }, { noBackground: true })
  return new Blob([bytes], { type: 'image/vnd.adobe.photoshop' })
}
