import type { StoreSlide } from '../../../model/records.ts'
import { visitMediaSpots } from '../../../model/mediaSpots.ts'
import { getVariantLayers } from '../../../model/variantLayers.ts'
import type { AssetService } from './AssetService.ts'
import type { TextureUpgrade } from './mediaLayers.ts'
import { getExtensionFromMimeType } from './mediaTypes.ts'

function embeddedMaskTextures(slides: readonly StoreSlide[]): string[] {
  const found = new Set<string>()
  for (const slide of slides) {
    for (const layer of Object.keys(slide.variants).flatMap((key) => getVariantLayers(slide, key))) {
      visitMediaSpots(layer, ({ src }, { kind }) => kind === 'mask' && src?.startsWith('data:') && found.add(src))
    }
  }
  return [...found]
}

/** Older files hold pictures of masks as text, which every save writes anew. They move into the project's media. */
export async function healEmbeddedMaskTextures(
  slides: readonly StoreSlide[],
  assets: AssetService,
): Promise<TextureUpgrade[]> {
  const upgrades: TextureUpgrade[] = []
  for (const [position, fromSrc] of embeddedMaskTextures(slides).entries()) {
    try {
      const extension = getExtensionFromMimeType(fromSrc.slice('data:'.length, fromSrc.search(/[;,]/)))
      const { hash } = await assets.importFromDataUrl(fromSrc, `embedded-mask-${position + 1}.${extension}`)
      const toSrc = await assets.getAssetUrl(hash)
      if (toSrc) upgrades.push({ fromSrc, toSrc, assetHash: hash })
    } catch (error) {
      console.warn('[embeddedMaskHeal] failed to extract one mask texture:', error)
    }
  }
  if (upgrades.length) {
    const characters = upgrades.reduce((sum, { fromSrc }) => sum + fromSrc.length, 0)
    const size = (characters / 1024 ** 2).toFixed(1)
    console.log(
      `[embeddedMaskHeal] extracted ${upgrades.length} embedded mask texture(s) (~${size} MB of base64) into assets/`,
    )
  }
  return upgrades
}
