import type { Layer } from '../../layers/layer.ts'
import { getLayerMediaSource } from '../../layers/layerMedia.ts'
import { resolveLayerAssetSources } from '../projectFolder/assets/assetRefs.ts'
import type { StoreSlide } from '../../model/records.ts'
import { getPrimaryKey } from '../../model/variantKeys.ts'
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
  const records = layerSets.map((layers) => ({ layers }))
  let isMoved = Boolean(target && sources.length)
  const crossed = [...layerSets]
  if (target && isMoved) {
    for (const source of sources)
      await copyAssetsForSlides(source, target, records).catch((error: unknown) => {
        isMoved = false
        console.warn(`[assets] ${via}: theme media could not be brought across`, error)
      })
    for (const [at, layers] of layerSets.entries()) crossed[at] = await resolveLayerAssetSources(layers, target)
  }
  const foreign = foreignSources(crossed, target)
  const report = `[assets] ${via}: ${foreign.length} layer src(s) still point at another project (${[...new Set(foreign)].slice(0, 5).join(', ')}) — sources=${sources.join() || 'none'} target=${target ?? 'none'}`
  if (foreign.length && isMoved) console.error(report)
  else if (foreign.length) console.warn(`${report} — the theme could not be reached; content still landed`)
  return crossed
}

/** Such a picture is gone when the theme is deleted, or the project is sent to somebody else. */
function foreignSources(layerSets: readonly Layer[][], target: Path): string[] {
  const addresses = layerSets.flat().flatMap((layer) => getLayerMediaSource(layer)?.src ?? [])
  const isOwn = (address: string) =>
    target && [target, encodeURI(target), encodeURIComponent(target)].some((folder) => address.includes(folder))
  return addresses.filter((address) => address.startsWith('hesk-asset:') && !isOwn(address))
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

/** The same for slides that are in the editor already. */
export async function bringThemeMediaAcross(
  request: Pick<ThemeCrossing, 'themeProjectPath' | 'targetProjectPath'> & {
    slides: readonly StoreSlide[]
    updateSlide: (id: string, patch: Partial<StoreSlide>) => void
  },
): Promise<void> {
  const { themeProjectPath, targetProjectPath, slides, updateSlide } = request
  if (!themeProjectPath || !targetProjectPath) return
  for (const { id, variants, layers } of await crossThemeAssetBoundaryForSlides(
    slides,
    themeProjectPath,
    targetProjectPath,
    'theme media',
  ))
    updateSlide(id, { variants, layers })
}
