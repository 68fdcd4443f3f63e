import type { MediaSource } from '../../../fills/fill.ts'
import type { Layer } from '../../../layers/layer.ts'
import { getWorkspaceRoot } from '../../app/workspaceRoot.ts'
import { visitMediaSpots } from '../../../model/mediaSpots.ts'
import { hasParentSegment, normalizeStoragePath } from '../storage/storageBackend.ts'
import { assetPorts, type LibraryAssetRef } from './assetPorts.ts'

export const isSafeSlug = (slug: string): boolean => /^[^\\/]+$/.test(slug) && !slug.startsWith('.')
export const isSafePath = (path: unknown): path is string =>
  typeof path === 'string' && path !== '' && !/^([\\/]|[a-z]:)/i.test(path) && !hasParentSegment(path)

/**
 * Where the file lies: in a downloaded pack, else in another project of the workspace. Null for a reference that would
 * lead out of there.
 */
export async function findLibraryAsset({ packSlug, projectId, relPath }: LibraryAssetRef): Promise<string | null> {
  if (!isSafePath(relPath) || (packSlug && !isSafeSlug(packSlug))) return null
  const folder = packSlug
    ? `${await getWorkspaceRoot()}/Downloads/${packSlug}`
    : await assetPorts.projectFolder(projectId)
  return folder ? `${folder}/${normalizeStoragePath(relPath)}` : null
}

/** The address of a file of a pack or another project; null when it is not (or only partly) on this disk. */
export async function resolveLibraryAssetRef(
  reference: LibraryAssetRef,
  { reportMissing = true } = {},
): Promise<string | null> {
  const { packSlug, relPath, expectedSize } = reference
  if (!isSafePath(relPath) || (packSlug && !isSafeSlug(packSlug))) return null
  const host = globalThis.desktopAPI
  const path = await findLibraryAsset(reference).catch(() => null)
  const isThere = path !== null && (!host?.fs || (await host.fs.exists(path).catch(() => false)))
  if (!isThere) {
    if (reportMissing) assetPorts.reportMissingLibraryRefs([reference])
    return null
  }
  if (expectedSize && host?.fs) {
    const stat = await host.fs.stat(path).catch(() => null)
    if (stat && stat.size !== expectedSize) return null
  }
  return host?.asset?.toProtocolUrl?.(path) ?? null
}

export const libraryRefOf = (media: MediaSource): LibraryAssetRef | undefined =>
  (media.assetRef as { library?: LibraryAssetRef } | undefined)?.library

/** Changes the layers in place and answers how many media got an address. */
export async function resolveLibraryRefsInLayers(layers: readonly Layer[]): Promise<number> {
  const found: { media: MediaSource; reference: LibraryAssetRef }[] = []
  for (const layer of layers) {
    visitMediaSpots(
      layer,
      (media) => {
        const reference = libraryRefOf(media)
        if (reference) found.push({ media, reference })
      },
      { masks: false, children: false },
    )
  }
  const resolved = await Promise.all(
    found.map(async ({ media, reference }) => {
      const url = await resolveLibraryAssetRef(reference)
      if (url) media.src = url
      return url !== null
    }),
  )
  return resolved.filter(Boolean).length
}
