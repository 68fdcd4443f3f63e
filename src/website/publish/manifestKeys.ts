import { isRecord } from '../../model/equality.ts'
import { siteBase, type PictureKeys, type SiteManifest, type SitePackEntry } from '../../services/site/siteManifest.ts'
import { isWholeAddress, listTileSources, type TileBundle } from '../../services/site/tileBundle.ts'

export interface PublishedPack extends Pick<SitePackEntry, 'key' | 'text' | 'layers' | 'design'> {
  slug: string
  tiles: { componentId: string; urls: PictureKeys }[]
}
interface ManifestParts extends Pick<
  SiteManifest,
  'generatedAt' | 'tokensVersion' | 'components' | 'pages' | 'renderer' | 'theme'
> {
  packs: readonly PublishedPack[]
  base?: string
  featuredSlugs?: readonly string[]
  rows?: SiteManifest['rows']
  navSections?: { id: string; label: string }[] | undefined
}

/** "card" of "site-card": it names the component's pictures in a pack's entry, and its folder. */
export const componentKeyOf = (componentId: string): string => componentId.replace(/^site-/, '')

function entryOf({ key, text, layers, design, tiles }: PublishedPack): SitePackEntry {
  const pictures = tiles.map(({ componentId, urls }) => [componentKeyOf(componentId), urls] as const)
  return { key, text, ...(layers && { layers }), ...(design && { design }), ...Object.fromEntries(pictures) }
}

export function buildSiteManifest(parts: ManifestParts): SiteManifest {
  const { generatedAt, tokensVersion, base = siteBase(), components, renderer, theme, navSections } = parts
  const packs = parts.packs.toSorted((a, b) => a.slug.localeCompare(b.slug))
  return {
    version: 1,
    generatedAt,
    tokensVersion,
    base,
    components,
    packs: Object.fromEntries(packs.map((pack) => [pack.slug, entryOf(pack)])),
    pages: parts.pages.toSorted((a, b) => a.route.localeCompare(b.route)),
    ...(renderer && { renderer }),
    ...(theme && { theme }),
    featured: [...(parts.featuredSlugs ?? [])],
    rows: (parts.rows ?? []).map((row) => ({ ...row, slugs: [...row.slugs] })),
    ...(navSections && { nav: { sections: navSections } }),
  }
}

const texts = (values: unknown[]) => values.filter((value) => typeof value === 'string')
const packsOf = (manifest: SiteManifest) => Object.values<unknown>(manifest.packs).filter(isRecord)
const pagesOf = ({ pages }: SiteManifest) => (Array.isArray(pages) ? pages : [])

const bundleKeysOf = (manifest: SiteManifest): string[] =>
  texts([
    ...packsOf(manifest).flatMap(({ layers, design }) => [layers, design]),
    ...pagesOf(manifest).flatMap(({ bundles }) => bundles),
  ])

/** Without pages and `site.json`, which keep their keys from one publish to the next. */
export function manifestReferencedKeys(manifest: SiteManifest | null | undefined): Set<string> {
  if (!manifest) return new Set()
  const members = packsOf(manifest).flatMap((pack) => Object.values(pack).filter(isRecord))
  const pictures = members.flatMap((member) => [member['1x'], member['2x']])
  const fallbacks = pagesOf(manifest).map(({ fallback }) => fallback)
  return new Set([...bundleKeysOf(manifest), ...texts([...pictures, ...fallbacks, manifest.renderer])])
}

export type BundleReader = (key: string) => Promise<TileBundle | null>

/** With the pictures inside its bundles. */
export async function keysOfManifest(manifest: SiteManifest, readBundle: BundleReader): Promise<Set<string>> {
  const keys = manifestReferencedKeys(manifest)
  for (const key of new Set(bundleKeysOf(manifest))) {
    const bundle = await readBundle(key)
    const folder = key.slice(0, key.lastIndexOf('/') + 1)
    for (const src of bundle ? listTileSources(bundle) : []) if (!isWholeAddress(src)) keys.add(folder + src)
  }
  return keys
}

/** Every key that a publish uses: what it uploads, and what it keeps of earlier ones. */
export async function publishedSiteKeys(
  readBundle: BundleReader,
  uploads: readonly { path: string }[],
  manifest: SiteManifest,
) {
  const own = ['site.json', ...uploads.map(({ path }) => path), ...manifest.pages.map(({ html }) => html)]
  return new Set([...own, ...(await keysOfManifest(manifest, readBundle))])
}
