import { previewPorts } from '../previews/previewPorts.ts'
import type { ExportedSlide } from './exportedSlides.ts'
import { usualQuality } from './images/slideImage.ts'
import type { DeckRequest } from './powerPoint/writeDeck.ts'
import { createDesignPainter } from './proPresenter/designPainter.ts'
import type { PsdOptions } from './psd/exportSlideToPsd.ts'
import { toastService } from '../services/app/toastService.ts'

/** What the texts and colours of exported slides are looked up in. */
export const valuesFor = (slide: Pick<ExportedSlide, 'languageCode'> | undefined) => ({
  ...previewPorts.buildResolverContextFromStore(),
  activeLanguage: slide?.languageCode,
})

export async function pptxOfSlides(
  slides: readonly ExportedSlide[],
  request: Pick<DeckRequest, 'name' | 'editability' | 'onSlide'>,
): Promise<Blob> {
  const { writeDeck } = await import('./powerPoint/writeDeck.ts')
  const designs = slides.map(({ slideId: id, slideName: name, layers, canvasSize: dimensions, ...slide }) => {
    const background = slide.backgroundEnabled ? { color: slide.backgroundColor, url: slide.backgroundUrl } : undefined
    return { id, name, layers, dimensions, background }
  })
  const look = { imageFormat: 'jpg', quality: usualQuality, languageCode: slides[0]?.languageCode } as const
  return writeDeck(designs, { ...request, painter: createDesignPainter(undefined, look), values: valuesFor(slides[0]) })
}

export async function psdOfSlide(slide: ExportedSlide, options: Omit<PsdOptions, 'values'>): Promise<Blob> {
  const { exportSlideToPsd } = await import('./psd/exportSlideToPsd.ts')
  const request = { ...options, values: valuesFor(slide) }
  try {
    return await exportSlideToPsd(slide, request)
  } catch (error) {
    options.signal?.throwIfAborted()
    console.warn('[PSD Export] The engine could not draw the slide:', error)
    const { exportSlideToPsdV2 } = await import('./psd/painted/exportSlideToPsdV2.ts')
    const plainer = await exportSlideToPsdV2(slide, request)
    toastService.warning(
      `"${slide.slideName}" could not be drawn as usual. Its PSD has no masks, and its words show once they are edited.`,
    )
    return plainer
  }
}
