import type { MediaSource } from '../../fills/fill.ts'
import type { Layer } from '../../layers/layer.ts'
import type { AssetResolver } from '../../services/projectFolder/assets/assetResolver.ts'
import { getAssetService } from '../../services/projectFolder/assets/assetServices.ts'
import { isInMemorySource, toDataUrl } from '../../services/projectFolder/assets/assetSources.ts'
import { storedAssetSource } from '../../services/projectFolder/assets/assetRecords.ts'
import { getExtensionFromMimeType } from '../../services/projectFolder/assets/mediaTypes.ts'
import { toSafeName } from '../../services/projectFolder/fileNames.ts'
import { collectAssetPaints, mapMediaSpots } from '../../model/mediaSpots.ts'
import type { ProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'

type Importer = Pick<ProjectFileService, 'getProjectBackend'>

const extensionOf = (type: string) => getExtensionFromMimeType(type || 'image/png')

const keysOf = ({ assetHash, assetRef }: MediaSource) => JSON.stringify([assetHash, assetRef])
const noKeys = keysOf({})

/** Puts a picture that exists only in this window among the project's media. Answers what the file is to hold. */
async function storeSource(source: string, name: string, resolver: AssetResolver, service: Importer): Promise<string> {
  const blob = await fetch(source).then((answer) => answer.blob())
  try {
    const file = new File([blob], `${toSafeName(name, 'image')}.${extensionOf(blob.type)}`, { type: blob.type })
    const assets = getAssetService(service.getProjectBackend())
    const { hash } = await assets.importAsset(file)
    const entry = await assets.getAssetEntry(hash)
    const path = entry ? storedAssetSource(entry) : `../assets/${hash}.${extensionOf(blob.type)}`
    resolver.registerMapping(path, source)
    return path
  } catch (error) {
    console.warn('[triggerAutoSave] picture not imported, kept inside the file:', error)
    // A "blob:" address ends with the window; the bytes themselves last.
    return source.startsWith('data:') ? source : toDataUrl(new Uint8Array(await blob.arrayBuffer()), blob.type)
  }
}

/**
 * The layers with media as a file stores them. Pictures without a place in the project get one first, whatever kind of
 * layer holds them: the file would lose them. Layers that nothing changed stay the same objects.
 */
export async function unresolveLayerAssetsForSave(
  layers: readonly Layer[],
  resolver: AssetResolver,
  service: Importer,
): Promise<Layer[]> {
  const unresolved = await resolver.unresolveLayerAssets(layers)
  const waiting: { media: MediaSource; name: string }[] = []
  for (const layer of unresolved)
    for (const media of collectAssetPaints(layer))
      if (isInMemorySource(media.src)) waiting.push({ media, name: layer.name })
  if (!waiting.length) return unresolved

  const recoverable = new Set<string>()
  const stored = new Map<string, string>()
  for (const { media, name } of waiting) {
    const source = media.src!
    if (keysOf(media) !== noKeys && (await resolver.canRecover(media))) recoverable.add(keysOf(media))
    else if (!stored.has(source))
      stored.set(source, await storeSource(source, name, resolver, service).catch(() => source))
  }
  const replace = (media: MediaSource): MediaSource => {
    if (!isInMemorySource(media.src)) return media
    // Its keys lead back to the bytes.
    if (recoverable.has(keysOf(media))) return { ...media, src: '' }
    const src = stored.get(media.src!) ?? media.src!
    if (!isInMemorySource(src)) return { ...media, src }
    // With keys that lead nowhere, the only copy of the bytes would count as one too many.
    const { assetHash: _hash, assetRef: _ref, ...own } = media
    return { ...own, src }
  }
  return unresolved.map((layer) => mapMediaSpots(layer, replace))
}
