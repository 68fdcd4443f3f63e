import { isImageLike } from '../../content/pour/inferRoles.ts'
import { reportUnplaced, type UnplacedField } from '../../content/pour/pourItems.ts'
import { normalizeRoleId, roleOfLayer } from '../../content/pour/roles.ts'
import type { AssetRef } from '../../fills/swatchRef.ts'
import type { Layer } from '../../layers/layer.ts'
import { replaceLayerMedia } from '../projectFolder/assets/mediaLayers.ts'
import type { PlaceableMedia } from '../projectFolder/assets/placeableMedia.ts'
import { pourMediaRefIntoLayer } from '../projectFolder/assets/placeMedia.ts'

/** A file, or the medium of a swatch with the address at which it can be shown now. */
export type FieldMedia = PlaceableMedia | { assetRef: AssetRef; src: string }
export interface MediaFields {
  mediaFields?: Readonly<Record<string, FieldMedia>>
  mediaDescriptions?: Readonly<Record<string, string>>
  mediaFits?: Readonly<Record<string, string>>
}

function withMedia(layer: Layer, media: FieldMedia, fit?: string, description?: string): Layer {
  const { templateProvenance: _lent, ...own } = structuredClone(layer)
  if ('assetRef' in media) {
    pourMediaRefIntoLayer(own, media.assetRef, media.src, { fit, description })
    return own
  }
  const filled = replaceLayerMedia(own, fit ? { ...media, dropDefaults: { ...media.dropDefaults, fit } } : media)
  const picture = filled.shape?.fills?.find(({ image }) => image?.src === media.src)?.image
  if (picture && description) Object.assign(picture, { description })
  return filled
}

/** Each medium into the layer of its role. */
export function pourMediaFields(
  layers: readonly Layer[],
  fields: MediaFields,
  unplaced: UnplacedField[] = [],
): Layer[] {
  const poured = [...layers]
  for (const [key, media] of Object.entries(fields.mediaFields ?? {})) {
    const role = normalizeRoleId(key)
    const at = poured.findIndex(
      (layer, index) => layer === layers[index] && isImageLike(layer) && roleOfLayer(layer) === role,
    )
    if (at < 0) reportUnplaced(unplaced, key, 'media')
    else poured[at] = withMedia(poured[at]!, media, fields.mediaFits?.[key], fields.mediaDescriptions?.[key])
  }
  return poured
}
