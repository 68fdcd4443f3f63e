import type { Swatch } from '../../fills/swatchRef.ts'
import type { AssetEntry } from '../../services/projectFolder/assets/assetRecords.ts'
import { assetHashOf } from '../../services/projectFolder/assets/mediaSwatches.ts'
import { mediaKindOfName, mediaKindOfType } from '../../services/projectFolder/assets/mediaTypes.ts'
import { renditionKeys } from '../../services/projectFolder/assets/renditions.ts'

export interface ProjectMediaItem {
  kind: 'image' | 'video'
  name: string
  assetHash: string
  swatchId?: string
  /** Seconds. */
  duration?: number
}

/** What the program made for its own use: nobody puts it on a slide. */
const isWorkingName = (name = '') =>
  /^(embedded-mask-|mask[-_]|generative-poster-|live-input-poster)|\.poster\./i.test(name)
/** Null for what is neither picture nor clip. */
const kindOf = ({ mimeType, storedName, originalName }: AssetEntry) =>
  mediaKindOfType(mimeType ?? '') ?? mediaKindOfName(storedName || originalName || '')

/** The media swatches, then the media that no swatch shows. Until the list of media is read, swatches are believed. */
export function mergeProjectMedia(
  swatches: readonly Swatch[],
  entries: readonly AssetEntry[],
  { manifestLoaded = true } = {},
): ProjectMediaItem[] {
  const derived = new Set(entries.flatMap(renditionKeys))
  const listed = new Map<string, ProjectMediaItem>()
  for (const entry of entries) {
    const { hash: assetHash, originalName, storedName, duration } = entry
    const kind = kindOf(entry)
    if (kind && !derived.has(assetHash) && ![originalName, storedName].some(isWorkingName))
      listed.set(assetHash, { kind, name: originalName || storedName, assetHash, duration })
  }
  const shown = swatches.flatMap((swatch): ProjectMediaItem[] => {
    const { id: swatchId, kind, name } = swatch
    const assetHash = assetHashOf(swatch)
    if (kind !== 'media' || !assetHash || isWorkingName(name)) return []
    const known = manifestLoaded ? listed.get(assetHash) : { kind: mediaKindOfName(name) ?? 'image', assetHash }
    return known ? [{ ...known, name, swatchId }] : []
  })
  for (const { assetHash } of shown) listed.delete(assetHash)
  for (const { hash, mirroredFromBrandId } of entries) if (mirroredFromBrandId) listed.delete(hash)
  return [...shown, ...listed.values()]
}
