import type { Layer } from '../../layers/layer.ts'
import { computeFittedFontSize } from '../../renderer/text/fitText.ts'
import type { StoreSlide } from '../../services/projectFolder/model/records.ts'
import { ensureFontReady } from '../../services/fonts/fontReadiness.ts'

/** Words that outgrow the box which they came into get smaller; the size that the theme chose stays beside it. */
export function fitFilledText(layer: Layer): Layer {
  const { text } = layer
  if (!text || (text.resize && text.resize !== 'fixed')) return layer
  const isFitted = Boolean(text.textFit) && text.textFit !== 'fit-box'
  const wanted = isFitted ? layer : { ...layer, text: { ...text, textFit: 'scale-down' } }
  const fitted = computeFittedFontSize(wanted)
  if (!fitted) return isFitted ? wanted : layer
  return isFitted || fitted.text.fittedFontSize ? { ...wanted, ...fitted } : layer
}

const fontWaitMs = 3000
/** Until the faces are there, words would be measured in another font. One that never comes isn't waited for. */
export async function ensurePourFontsReady(slides: readonly StoreSlide[]): Promise<void> {
  const texts = slides.flatMap((slide) =>
    Object.values(slide.variants).flatMap(({ layers }) => layers.flatMap(({ text }) => text ?? [])),
  )
  const faces = new Map(
    texts.map(({ fontFamily, fontWeight = 400, fontStyle = 'normal' }) => [
      `${fontFamily} ${fontWeight} ${fontStyle}`,
      () => ensureFontReady(fontFamily, fontWeight, fontStyle),
    ]),
  )
  const timeout = new Promise((resolve) => setTimeout(resolve, fontWaitMs))
  await Promise.race([Promise.all([...faces.values()].map((load) => load())), timeout])
}
