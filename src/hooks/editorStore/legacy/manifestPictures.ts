import { manifestFileUrl } from './adaptLayer.ts'
import type { ManifestDesign } from './manifestAdapter.ts'
import type { ManifestLayer } from './manifestLayer.ts'

function picturePaths({ layers, background }: ManifestDesign): (string | undefined)[] {
  // Manifests come from other programs, and may lack anything.
  const named = (layers as readonly (ManifestLayer | null)[] | undefined) ?? []
  const ofLayers = named.flatMap((layer) => [
    layer?.assets?.[0]?.file_path ?? layer?.file_path,
    layer?.shape_data?.imageFill?.file_path,
    layer?.vector_data?.imageFill?.file_path,
  ])
  return [background?.file_path, ...ofLayers]
}

export interface ManifestPictures {
  /** Addresses in this window by file path, from which saving puts the pictures into the project. */
  localAssetMap: Record<string, string>
  missing: string[]
}
/** The pictures that a manifest names: where they lie now, nobody promises that they stay. */
export async function fetchManifestPictures(
  designs: readonly ManifestDesign[],
  assetBaseUrl: string,
): Promise<ManifestPictures> {
  const paths = new Set(designs.flatMap(picturePaths).filter((path) => typeof path === 'string' && path !== ''))
  const localAssetMap: Record<string, string> = {}
  const missing: string[] = []
  for (const path of paths as Set<string>) {
    const answer = await fetch(manifestFileUrl(path, { assetBaseUrl })!).catch(() => null)
    const picture = answer?.ok ? await answer.blob().catch(() => null) : null
    if (picture) localAssetMap[path] = URL.createObjectURL(picture)
    else missing.push(path)
  }
  return { localAssetMap, missing }
}
