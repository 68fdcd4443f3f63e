import type { Fill } from '../../../fills/fill.ts'
import { mapMediaSpots } from '../../../model/mediaSpots.ts'
import { filterLayerFills } from '../snapshot/adaptation.ts'
import type { LiveSnapshot, SnapshotLayer } from '../snapshot/records.ts'
import { mapLayers, mapVariants } from '../snapshot/variants.ts'
import { isPublicUrl } from './context.ts'

const isLocalAddress = (text: string) => /^(hesk-asset|blob|file|opfs|data):/i.test(text)
const isSendable = ({ type, image, video }: Fill) =>
  type === 'image' ? isPublicUrl(image?.src) : type === 'video' ? isPublicUrl(video?.src) : true
const areWords = new Set(['content', 'lyrics', 'text', 'textContent', 'name', 'alt'])
const pathsOfThisComputer = new Set(['originalAssetPath', 'assetRef', 'templateProvenance'])

function hasOnlyPublicMedia(layer: SnapshotLayer): boolean {
  let isPublic = true
  mapMediaSpots(layer, (media, { fill }) => {
    if (fill?.visible !== false && !isPublicUrl(media.src)) isPublic = false
    return media
  })
  return isPublic
}

/** A phone shows the picture while something of the layers behind it has not arrived. */
function stripUnresolvedOriginals({ bakedOriginal, ...layer }: SnapshotLayer): SnapshotLayer {
  const isWhole = bakedOriginal?.every((original) => hasOnlyPublicMedia(original.layer))
  return isWhole ? { ...layer, bakedOriginal } : layer
}

function sendableLayer(given: SnapshotLayer): SnapshotLayer[] {
  if (given.type === 'image' && given.image && !isPublicUrl(given.image.src)) return []
  const { bakedWith: _merged, ...layer } = filterLayerFills(given, isSendable) as SnapshotLayer
  return [stripUnresolvedOriginals(layer)]
}

/**
 * The last step before anything is sent. Pictures and clips that have no public address yet are held back, and nothing
 * tells of this computer's folders.
 */
export function withoutLocalAddresses(snapshot: LiveSnapshot): LiveSnapshot {
  const heldBack = mapVariants(snapshot, ({ variant }) => mapLayers(variant, sendableLayer))
  const text = JSON.stringify(heldBack, (key, value: unknown) => {
    const isLocal =
      typeof value === 'string' &&
      !areWords.has(key) &&
      (isLocalAddress(value) || (key === 'src' && !isPublicUrl(value)))
    return isLocal || pathsOfThisComputer.has(key) ? undefined : value
  })
  return JSON.parse(text) as LiveSnapshot
}
