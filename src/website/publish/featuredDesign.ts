import type { ResolverContext } from '../../fills/resolveValue.ts'
import type { Layer } from '../../layers/layer.ts'
import { mapMediaSpots } from '../../model/mediaSpots.ts'
import type { HeskFile, HeskSlide, ProjectManifest } from '../../model/records.ts'
import { packFileAddress } from '../../services/packs/packAddresses.ts'
import { fetchPackJson } from '../../services/packs/remotePack.ts'
import type { AssetManifest } from '../../services/projectFolder/assets/assetRecords.ts'
import { isSafePath } from '../../services/projectFolder/assets/libraryAssets.ts'
import type { SwatchesFile } from '../../services/projectFolder/project/swatchesFile.ts'
import { digestOf, type SiteDesign } from './siteBundles.ts'

export interface FeaturedDesign {
  slide: HeskSlide
  formats: SiteDesign['formats']
  contentHash: string
  /** What its colours follow. */
  projectSwatches: ResolverContext['projectSwatches']
}

/** A pack's files name their media from the pack's own folder. */
function withPublishedMedia(layer: Layer, slug: string, { assets = {} }: Partial<AssetManifest>): Layer {
  return mapMediaSpots(layer, (media) => {
    const stored = assets[String(media.assetHash)]?.storedName ?? /(?:^|\/)assets\/([^/]+)$/.exec(media.src ?? '')?.[1]
    return stored && isSafePath(stored)
      ? { ...media, assetHash: undefined, src: packFileAddress(slug, `assets/${stored}`) }
      : media
  })
}

async function readFeaturedDesign(slug: string): Promise<FeaturedDesign | null> {
  const manifest = await fetchPackJson<ProjectManifest>(slug, 'project.hesk')
  const files = manifest?.files ?? []
  const filename = (files.find(({ type }) => type === 'design') ?? files.find(({ type }) => type === 'presentation'))
    ?.filename
  const file = isSafePath(filename) ? await fetchPackJson<HeskFile>(slug, `files/${filename}`) : null
  const slide = file?.slides?.[0]
  if (!slide) return null
  const formats = (file.availableFormats ?? []).flatMap(({ id, width, height }) => {
    const variantKey = Object.keys(slide.variants).find(
      (key) => key.split('.')[1] === id && slide.variants[key]!.layers.length,
    )
    return variantKey ? { id, width, height, variantKey } : []
  })
  if (!formats.length) return null
  const [assets, swatches] = await Promise.all([
    fetchPackJson<AssetManifest>(slug, 'settings/assets.json'),
    fetchPackJson<SwatchesFile>(slug, 'settings/swatches.json'),
  ])
  const variants = formats.map(({ variantKey }) => {
    const variant = slide.variants[variantKey]!
    return [
      variantKey,
      { ...variant, layers: variant.layers.map((layer) => withPublishedMedia(layer, slug, assets ?? {})) },
    ] as const
  })
  const projectSwatches = swatches?.swatches ?? {}
  const contentHash = digestOf({ slug, filename, slide, projectSwatches })
  return { slide: { ...slide, variants: Object.fromEntries(variants) }, formats, contentHash, projectSwatches }
}

export const createFeaturedDesignSource = () => ({
  /** The first slide of a published pack's first design; null for whatever can't be read. */
  fetchFeaturedDesign: ({ slug }: { slug: string }) => readFeaturedDesign(slug).catch(() => null),
})
