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
  supportsLayer: layerSupport(['text', 'image', 'shape'], {
    vector: 'Vector layers must be flattened before export to PowerPoint',
    drawing: 'Drawing layers must be flattened before export to PowerPoint',
    adjustment: 'Adjustment layers must be flattened before export to PowerPoint',
    group: 'Group layers must be flattened before export to PowerPoint',
  }),

  async translate(
    slides: readonly ExportedSlide[],
    request: Pick<DeckRequest, 'name' | 'editability' | 'onSlide'>,
  ): Promise<{ filename: string; blob: Blob; slideCount: number }> {
    const blob = await pptxOfSlides(slides, request)
    return { filename: `${request.name}.pptx`, blob, slideCount: slides.length }
  },
}
