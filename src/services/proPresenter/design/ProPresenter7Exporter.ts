import type { Layer } from '../../../layers/layer.ts'
import type { Size } from '../../../layers/mask.ts'
import { convertDesign } from './convertDesign.ts'
import { exportDesignsToProPresenter, type ProPresenterExport } from './designExporter.ts'
import type { DesignPainter } from './designSlides.ts'

interface RenderedSlide {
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
  presentationContext?: { ccli?: string }
  painter: DesignPainter
}

const supportedTypes = new Set(['text', 'image', 'shape', 'vector'])
const flattenedTypes: Record<string, string> = { drawing: 'Drawing', adjustment: 'Adjustment', group: 'Group' }

/** For slides whose pictures are drawn already: only their texts stay editable. */
export const ProPresenter7Exporter = {
  name: 'ProPresenter 7',
  extensions: ['.pro', '.probundle'],
  supportedModes: ['flattened', 'editable-text', 'fully-editable'],
  supportsBundleMedia: true,

  supportsLayer({ type }: Pick<Layer, 'type'>): { supported: boolean; reason?: string } {
    if (supportedTypes.has(type)) return { supported: true }
    const kind = flattenedTypes[type]
    const reason = kind
      ? `${kind} layers must be flattened before export to ProPresenter`
      : `Unknown layer type: ${type}`
    return { supported: false, reason }
  },

  translate(slides: readonly RenderedSlide[], options: TranslateOptions): Promise<ProPresenterExport> {
    const mode = options.editability === 'flattened' ? 'non-editable' : 'editable-text'
    const flattenedImages = new Map<string, { picture: Blob; baseName?: string }>()
    const designs = slides.map(({ id, variantKey, canvasSize, sectionGroup = '', ...slide }, at) => {
      const key = `${id}:${variantKey}`
      const picture = options.flattenedImages?.get(key) ?? slide.flattenedImage
      if (picture) flattenedImages.set(key, { picture, ...(options.bundleMedia && { baseName: `slide_${at}` }) })
      return convertDesign({ ...slide, id: key, dimensions: canvasSize, sectionName: sectionGroup }, mode)
    })
    const ccliNumber = options.presentationContext?.ccli
    return exportDesignsToProPresenter(designs, {
      name: options.name,
      format: options.bundleMedia ? 'probundle' : 'pro',
      grouping: 'merge-by-name',
      painter: options.painter,
      flattenedImages,
      ...(ccliNumber && { ccli: { ccliNumber } }),
    })
  },
}
