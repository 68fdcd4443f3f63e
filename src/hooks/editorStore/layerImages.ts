/*
 * Finds the pictures of a layer that exist only as blob: or data: sources and imports them as
 * files of the project. A caller asks hasUnsavedPicture first; persistLayerImageSources then reads
 * the layer from the store, fetches each source and registers the stored path for it. The layer
 * itself is not rewritten: the resolver's mapping links source and file.
 */
import type { Fill } from '../../fills/fill.ts'
import type { Layer } from '../../layers/layer.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import type { EditorGet } from './state.ts'

const isInMemory = (source: unknown): source is string =>
  typeof source === 'string' && (source.startsWith('blob:') || source.startsWith('data:'))
const fillsOf = (layer: Partial<Layer>): Fill[] => [
  ...(layer.shape?.fills ?? []),
  ...(layer.fills ?? []),
  ...(layer.text?.fills ?? []),
]

/** True when a patch or a layer brings a picture that no file of the project holds yet. */
export const hasUnsavedPicture = (layer: Partial<Layer>): boolean =>
  fillsOf(layer).some((fill) => isInMemory(fill.image?.src) && !fill.image?.assetHash)

function inMemorySources(layer: Layer, isStored: (source: string) => boolean): Set<string> {
  const legacy = [layer.shape?.imageFill?.src, (layer as { src?: unknown }).src].filter(isInMemory)
  const sources = fillsOf(layer).map((fill) => fill.image?.src)
  return new Set([...legacy, ...sources.filter(isInMemory).filter((source) => !isStored(source))])
}

/**
 * The subtype ends at ; or +, so image/svg+xml gives svg, and a type that is no image gives png.
 * Control characters go before white space is collapsed, so a line break is dropped and does not
 * become a space.
 */
export function pictureFileName(layerName: string, mimeType: string): string {
  const subtype = mimeType.startsWith('image/') ? mimeType.slice('image/'.length).split(/[;+]/)[0]! : ''
  const stem = Array.from(layerName || 'image')
    .filter((character) => character.charCodeAt(0) > 31 && !'<>:"/\\|?*'.includes(character))
    .join('')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, 100)
  return `${stem || 'image'}.${subtype === 'jpeg' ? 'jpg' : subtype || 'png'}`
}

/** Brings a layer's pictures into the project's media, so that saving can write their paths. Never throws. */
export async function persistLayerImageSources(layerId: string, get: EditorGet): Promise<void> {
  const layer = get().layers.find((candidate) => candidate.id === layerId)
  const service = getProjectFileService()
  const resolver = service.assetResolver
  if (!layer || !resolver) return
  // The try sits inside the loop, so a source that can no longer be fetched is reported and the
  // next one still gets its turn.
  for (const source of inMemorySources(layer, (one) => resolver.hasReverseMapping(one)))
    try {
      const blob = await (await fetch(source)).blob()
      const bytes = new Uint8Array(await blob.arrayBuffer())
      const storedPath = await service.importAssetBuffer(pictureFileName(layer.name, blob.type), bytes)
      // A project that may not be written stores nothing.
      if (storedPath) resolver.registerMapping(storedPath, source)
    } catch (error) {
      console.error('Failed to save image asset:', error)
    }
}
