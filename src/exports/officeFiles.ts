import { previewPorts } from '../previews/previewPorts.ts'
import type { ExportedSlide } from './exportedSlides.ts'
import { usualQuality } from './images/slideImage.ts'
import type { DeckRequest } from './powerPoint/writeDeck.ts'
import { createDesignPainter } from './proPresenter/designPainter.ts'
import type { PsdOptions } from './psd/exportSlideToPsd.ts'

const valuesFor = (slide: ExportedSlide | undefined) => ({
  ...previewPorts.resolverContext(),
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
  return exportSlideToPsd(slide, { ...options, values: valuesFor(slide) })
}
