import type { ResolverContext } from '../../../fills/resolveValue.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { Size } from '../../../layers/mask.ts'
import { convertDesign } from './convertDesign.ts'
import { exportDesignsToProPresenter, type ExportRequest, type ProPresenterExport } from './designExporter.ts'
import type { DesignPainter } from './designSlides.ts'
import { layerSupport } from './layerSupport.ts'

export interface RenderedSlide {
  id: string
  name: string
  variantKey: string
  canvasSize: Size
  layers: readonly Layer[]
  flattenedImage?: Blob
  sectionGroup?: string
  notes?: string
}
interface TranslateOptions {
  name: string
  editability: 'flattened' | 'editable-text' | 'fully-editable'
  bundleMedia: boolean
  /** By slide id and variant key, with a colon between them. */
  flattenedImages?: ReadonlyMap<string, Blob>
  /** In ProPresenter's media folder bundles lie side by side: those that are given away have names of their own. */
  pictureNameOf?: (at: number) => string
  grouping?: ExportRequest['grouping']
  presentationContext?: { ccli?: string }
  /** What the slides' texts and colours follow. */
  values?: ResolverContext
  painter: DesignPainter
}

/** For slides whose pictures are drawn already: only their texts stay editable. */
export const ProPresenter7Exporter = {
  name: 'ProPresenter 7',
  extensions: ['.pro', '.probundle'],
  supportedModes: ['flattened', 'editable-text', 'fully-editable'],
  supportsBundleMedia: true,

  supportsLayer: layerSupport('ProPresenter', ['text', 'image', 'shape', 'vector']),

  translate(slides: readonly RenderedSlide[], options: TranslateOptions): Promise<ProPresenterExport> {
    const { pictureNameOf = (at) => `slide_${at}`, grouping = 'merge-by-name' } = options
    const mode = options.editability === 'flattened' ? 'non-editable' : 'editable-text'
    const flattenedImages = new Map<string, { picture: Blob; baseName?: string }>()
    const designs = slides.map(({ id, variantKey, canvasSize, sectionGroup = '', ...slide }, at) => {
      const key = `${id}:${variantKey}`
      const picture = options.flattenedImages?.get(key) ?? slide.flattenedImage
      if (picture) flattenedImages.set(key, { picture, ...(options.bundleMedia && { baseName: pictureNameOf(at) }) })
      return convertDesign(
        { ...slide, id: key, dimensions: canvasSize, sectionName: sectionGroup },
        mode,
        options.values,
      )
    })
    const ccliNumber = options.presentationContext?.ccli
    return exportDesignsToProPresenter(designs, {
      name: options.name,
      format: options.bundleMedia ? 'probundle' : 'pro',
      grouping,
      painter: options.painter,
      flattenedImages,
      ...(ccliNumber && { ccli: { ccliNumber } }),
    })
  },
}
