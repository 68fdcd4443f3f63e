import { createEngineTileRasterizer, exportLayeredTile, type TileDesign } from '../../exports/tiles/index.ts'
import type { QuickCreateBuildResult } from '../../hooks/quickCreate/submissionSlides.ts'
import { withSharedIds } from '../../model/layerIds.ts'
import { parseVariantKey } from '../../model/variantKeys.ts'
import { asLent } from '../../previews/contentPreviews.ts'
import { withPosterStills } from '../../previews/posterStills.ts'
import type { TileBundle } from '../../services/site/tileBundle.ts'

export interface LayeredPreview {
  layers: TileBundle
  srcResolver: (path: string) => string
  dispose: () => void
}

/** A slide as its pieces in all its formats, so that a switch moves them at once. Null when nobody waits for it any more. */
export async function buildLayeredPreviewTile(
  { slides, lender }: Pick<QuickCreateBuildResult, 'slides' | 'lender'>,
  index: number,
  isWanted: () => boolean,
): Promise<LayeredPreview | null> {
  const design: TileDesign = { id: 'quick-create-preview', variants: {} }
  const formats = []
  for (const [variantKey, variant] of Object.entries(slides[index]?.variants ?? {})) {
    const shown = lender ? await asLent(variant, lender) : variant
    const layers = await withPosterStills(shown.layers, lender)
    const [first] = Object.values(design.variants)
    design.variants[variantKey] = { ...shown, layers: first ? withSharedIds(layers, first.layers) : layers }
    formats.push({ ...shown.canvasSize, id: parseVariantKey(variantKey)!.formatId, variantKey })
  }
  if (!formats.length || !isWanted()) return null
  const engine = createEngineTileRasterizer()
  const rasterizer: typeof engine = {
    render: (layers, request) => (isWanted() ? engine.render(layers, request) : Promise.resolve(null)),
  }
  const { layers, assets } = await exportLayeredTile(design, formats, { rasterizer, maxSide: 640 })
  if (!isWanted()) return null
  const webp = { type: 'image/webp' }
  const urls = new Map(
    assets.map(({ path, bytes }) => [path, URL.createObjectURL(new Blob([new Uint8Array(bytes)], webp))]),
  )
  return {
    layers,
    srcResolver: (path) => urls.get(path) ?? path,
    dispose: () => urls.forEach((url) => URL.revokeObjectURL(url)),
  }
}
