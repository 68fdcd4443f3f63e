import type { Fill, ImageFill } from './fill.ts'
import type { SwatchRef } from './swatchRef.ts'

type SwatchLink = Extract<SwatchRef, { swatchId: string }>
/** A colour, a picture by its key, or a swatch. */
export type FillValue =
  | { literal: string }
  | { assetHash: string }
  | Pick<SwatchLink, 'swatchId' | 'source' | 'brandId'>

const linkTo = ({ swatchId, source, brandId }: SwatchLink): SwatchLink => ({
  swatchId,
  ...(source && { source }),
  ...(brandId && { brandId }),
})
function isLinkedTo(reference: unknown, wanted: SwatchLink): boolean {
  const { swatchId, source, brandId } = (reference ?? {}) as Partial<SwatchLink>
  return (
    swatchId === wanted.swatchId &&
    (!wanted.source || source === wanted.source) &&
    (!wanted.brandId || brandId === wanted.brandId)
  )
}

function replaceColor(fill: Fill, match: FillValue, replacement: FillValue): Fill {
  const matches =
    ('literal' in match && fill.color === match.literal) || ('swatchId' in match && isLinkedTo(fill.colorRef, match))
  if (!matches) return fill
  // The colour stays beside the link: without it the layer would turn white once the swatch is deleted.
  if ('swatchId' in replacement) return { ...fill, colorRef: linkTo(replacement) }
  if (!('literal' in replacement)) return fill
  if ('literal' in match) return { ...fill, color: replacement.literal }
  const { colorRef: _colorRef, ...plain } = fill
  return { ...plain, color: replacement.literal }
}

function replacePicture(image: ImageFill, match: FillValue, replacement: FillValue): ImageFill {
  const matches =
    ('assetHash' in match && image.assetHash === match.assetHash) ||
    ('swatchId' in match && isLinkedTo(image.assetRef, match))
  if (!matches) return image
  if ('swatchId' in replacement) return { ...image, assetRef: linkTo(replacement) }
  if (!('assetHash' in replacement)) return image
  return withAsset(image, replacement.assetHash, 'swatchId' in match)
}
/** The address belongs to the former picture, and would go on showing it. */
function withAsset(image: ImageFill, assetHash: string, isUnlinked: boolean): ImageFill {
  const { assetRef, src, ...placement } = image
  return {
    ...placement,
    ...(!isUnlinked && assetRef && { assetRef }),
    ...(image.assetHash === assetHash && src !== undefined && { src }),
    assetHash,
  }
}

/** The fill itself when it holds another value, or one of another family. */
export function replaceFillValue(fill: Fill, match: FillValue, replacement: FillValue): Fill {
  if (fill.type === 'color') return replaceColor(fill, match, replacement)
  if (fill.type !== 'image' || !fill.image) return fill
  const image = replacePicture(fill.image, match, replacement)
  return image === fill.image ? fill : { ...fill, image }
}

/** Puts the value that `resolve` gives in place of a fill's link; a fill whose link leads nowhere stays linked. */
export function detachFillValue(fill: Fill, kind: 'color' | 'media', resolve: (reference: unknown) => unknown): Fill {
  const reference =
    kind === 'color' ? fill.type === 'color' && fill.colorRef : fill.type === 'image' && fill.image?.assetRef
  if (!reference) return fill
  const value = resolve(reference)
  if (kind === 'color') {
    const { colorRef: _colorRef, ...plain } = fill
    return typeof value === 'string' ? { ...plain, color: value } : fill
  }
  const hash = typeof value === 'string' ? value : (value as { assetHash?: unknown } | null)?.assetHash
  return typeof hash === 'string' ? { ...fill, image: withAsset(fill.image!, hash, true) } : fill
}
