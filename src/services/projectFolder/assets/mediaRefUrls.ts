import type { MediaSource } from '../../../fills/fill.ts'
import type { Layer } from '../../../layers/layer.ts'
import { mapMediaSpots, visitMediaSpots } from '../../../model/mediaSpots.ts'
import { getCurrentProjectService } from '../project/ProjectService.ts'
import { hasParentSegment } from '../storage/storageBackend.ts'
import { assetPorts } from './assetPorts.ts'
import { getAssetServiceForProjectPath } from './assetServices.ts'
import { isLoadableSource, needsRebuild, storedNameInSource } from './assetSources.ts'
import { getMimeTypeFromFilename } from './mediaTypes.ts'

export interface MediaRefOptions {
  projectPath?: string | null
  brandId?: string
}

/** Without a project given, the open one. */
const assetsOf = (projectPath: string | null | undefined) =>
  projectPath ? getAssetServiceForProjectPath(projectPath) : (getCurrentProjectService()?.assetService ?? null)

async function resolveSource(source: string, projectPath: string | null | undefined): Promise<string | null> {
  if (isLoadableSource(source)) return source
  if (/^([\\/]|[a-z]:[\\/])/i.test(source)) return globalThis.desktopAPI?.asset?.toProtocolUrl?.(source) ?? null
  const path = source.replace(/^(\.\.?\/)+/, '')
  const assets = assetsOf(projectPath)
  if (!assets || !path || hasParentSegment(path)) return null
  return assets.urlForStoredFile(assets.getPath(path), getMimeTypeFromFilename(path))
}

async function resolveMediaObject({ src, assetHash }: MediaSource, projectPath?: string | null) {
  if (src && isLoadableSource(src)) return src
  const byHash = assetHash ? await assetsOf(projectPath)?.getAssetUrl(assetHash) : null
  return byHash ?? (src ? resolveSource(src, projectPath) : null)
}

const isMediaObject = (value: object): value is MediaSource =>
  [(value as MediaSource).src, (value as MediaSource).assetHash].some((part) => typeof part === 'string')

/** A loadable address for whatever stands where a medium is named: a source, a medium's record or a reference. */
export async function resolveMediaRefUrl(reference: unknown, options: MediaRefOptions = {}): Promise<string | null> {
  const { projectPath, brandId } = options
  if (typeof reference === 'string') return reference ? resolveSource(reference, projectPath) : null
  if (!reference || typeof reference !== 'object') return null
  if (isMediaObject(reference)) return resolveMediaObject(reference, projectPath)
  let value: unknown = null
  try {
    value = await assetPorts.resolveValueRef(reference, { brandId })
  } catch {
    return null
  }
  if (typeof value === 'string') return value ? resolveSource(value, projectPath) : null
  return value && typeof value === 'object' && isMediaObject(value) ? resolveMediaObject(value, projectPath) : null
}

/** Copies of a theme's layers whose pictures come from the theme's own folder. Videos stay as they are. */
export async function resolveThemeImageSrcs(layers: readonly Layer[], projectPath: string): Promise<Layer[]> {
  const entries =
    (await getAssetServiceForProjectPath(projectPath)
      ?.getAllAssets()
      .catch(() => [])) ?? []
  const names = new Map(entries.map((entry) => [entry.hash, entry.storedName || entry.originalName]))
  const nameOf = ({ src, assetHash }: MediaSource) =>
    (src ? storedNameInSource(src) : null) ?? names.get(assetHash ?? '') ?? null
  const places = { video: false, masks: false, children: false }
  const urls = new Map<string, string | null>()
  for (const layer of layers) {
    visitMediaSpots(layer, (media) => needsRebuild(media.src) && urls.set(nameOf(media) ?? '', null), places)
  }
  urls.delete('')
  await Promise.all(
    Array.from(urls.keys(), async (name) =>
      urls.set(name, await resolveMediaRefUrl(`../assets/${name}`, { projectPath })),
    ),
  )
  const withUrl = (media: MediaSource) => {
    const url = needsRebuild(media.src) ? urls.get(nameOf(media) ?? '') : null
    return url ? { ...media, src: url } : media
  }
  return structuredClone(layers).map((layer) => mapMediaSpots(layer, withUrl, places))
}
