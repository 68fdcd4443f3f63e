import { layerSupport } from '../../services/proPresenter/design/layerSupport.ts'
import type { ExportedSlide } from '../exportedSlides.ts'
import { pptxOfSlides } from '../officeFiles.ts'
import type { DeckRequest } from './writeDeck.ts'

/** A deck of slides, with their words to be edited over their pictures. */
export const PowerPointExporter = {
  name: 'PowerPoint',
  extensions: ['.pptx'],
  supportedModes: ['flattened', 'editable-text', 'fully-editable'],
  supportsBundleMedia: false,
  supportsLayer: layerSupport('PowerPoint', ['text', 'image', 'shape']),

  async translate(
    slides: readonly ExportedSlide[],
    request: Pick<DeckRequest, 'name' | 'editability' | 'onSlide'>,
  ): Promise<{ filename: string; blob: Blob; slideCount: number }> {
    const blob = await pptxOfSlides(slides, request)
    return { filename: `${request.name}.pptx`, blob, slideCount: slides.length }
  },
}
