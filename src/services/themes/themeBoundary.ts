import type { Layer } from '../../layers/layer.ts'
import { resolveLayerAssetSources } from '../projectFolder/assets/assetRefs.ts'
import type { StoreSlide } from '../projectFolder/model/records.ts'
import { getPrimaryKey } from '../projectFolder/model/variantKeys.ts'
import { copyAssetsForSlides } from './themeAssets.ts'

type Path = string | null | undefined
export interface ThemeCrossing {
  themeProjectPath: Path
  targetProjectPath: Path
  layerSets: readonly Layer[][]
  /** Says in the log who asked. */
  via: string
  additionalSourceProjectPaths?: readonly Path[]
}

/** Copies the media that a theme's layers show into another project, and points the layers there. It never fails. */
export async function crossThemeAssetBoundary(crossing: ThemeCrossing): Promise<Layer[][]> {
  const { themeProjectPath, targetProjectPath: target, layerSets, via, additionalSourceProjectPaths = [] } = crossing
  const sources = [themeProjectPath, ...additionalSourceProjectPaths].flatMap((path) => path || [])
  if (!target || !sources.length) return [...layerSets]
  const records = layerSets.map((layers) => ({ layers }))
  for (const source of sources) {
    await copyAssetsForSlides(source, target, records).catch((error: unknown) =>
      console.warn(`[assets] ${via}: theme media could not be brought across`, error),
    )
  }
  return Promise.all(layerSets.map((layers) => resolveLayerAssetSources(layers, target)))
}

export async function crossThemeAssetBoundaryForSlides(
  slides: readonly StoreSlide[],
  themeProjectPath: Path,
  targetProjectPath: Path,
  via: string,
): Promise<StoreSlide[]> {
  const layerSets = slides.flatMap((slide) => Object.values(slide.variants).map(({ layers }) => layers))
  const crossed = await crossThemeAssetBoundary({ themeProjectPath, targetProjectPath, layerSets, via })
  let next = 0
  return slides.map((slide) => {
    const entries = Object.entries(slide.variants).map(
      ([key, one]) => [key, { ...one, layers: crossed[next++]! }] as const,
    )
    const variants = Object.fromEntries(entries)
    return { ...slide, variants, layers: variants[getPrimaryKey(slide)]?.layers ?? slide.layers }
  })
}
