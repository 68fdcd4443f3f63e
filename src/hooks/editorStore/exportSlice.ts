import { resolveColorRef } from '../../fills/resolveValue.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { previewPorts } from '../../previews/previewPorts.ts'
import { enqueueThumbnailRender } from '../../previews/renderQueue.ts'
import { download } from '../../services/app/download.ts'
import { toastService } from '../../services/app/toastService.ts'
import { DEFAULT_CANVAS_SIZE } from '../../model/canvasFormats.ts'
import { cutOutLayer, type LayerCutOut } from '../../previews/layerCutOut.ts'
import { editorPorts } from './ports.ts'
import { buildResolverContext } from './resolverContext.ts'
import type { EditorGet, EditorState, SliceCreator } from './state.ts'

export interface QuickExportTarget extends Size {
  baseName: string
  backgroundColor: string
  backgroundEnabled: boolean
}
export interface QuickExportRequest {
  format: 'png' | 'jpg' | 'webp'
  /** 0 to 100; without meaning for PNG. */
  quality: number
  /** Pixels of the picture for each of the canvas. */
  scale: number
  /** PNG only. */
  transparent: boolean
}
/** What is on the canvas as a file, without the export dialog's many choices. */
export interface ExportActions {
  getQuickExportTarget(): QuickExportTarget
  renderQuickExportImage(request: QuickExportRequest): Promise<Blob>
  /** A layer with everything in it. Failures are told and logged. */
  exportLayerToPng(layerId: string): Promise<void>
  exportLayerToSvg(layerId: string): Promise<void>
}

const mimeTypes = { png: 'image/png', jpg: 'image/jpeg', webp: 'image/webp' }

function quickTarget(state: EditorState): QuickExportTarget {
  const variant = state.getCurrentVariant()
  const slide = state.slidesEnabled && state.slides.find((one) => one.id === state.activeSlideId)
  const design = state.manifest?.designs.find((one) => one.id === state.activeDesignId)
  const { activeLanguageCode, activeFormatId, activeSnapshotId_v2: snapshotId } = state
  const plainName = (name: string) =>
    name
      .toLowerCase()
      .replace(/\s+/g, '_')
      .replace(/[^a-z0-9_-]/g, '')
  const address = [activeLanguageCode || 'en', activeFormatId || 'widescreen', snapshotId || 'main'].join('_')
  const size = slide ? (variant?.canvasSize ?? state.baseCanvasSize) : design?.dimensions
  const { width, height } = size ?? DEFAULT_CANVAS_SIZE
  return {
    baseName: slide
      ? `${plainName(slide.name || 'slide') || 'slide'}_${address}`
      : state.currentProjectName || design?.name || 'export',
    width,
    height,
    backgroundColor: variant?.backgroundColor || state.backgroundColor || design?.background?.color || '#1e1e1e',
    backgroundEnabled: state.backgroundEnabled,
  }
}

function renderQuickImage(get: EditorGet, { format, quality, scale, transparent }: QuickExportRequest): Promise<Blob> {
  const { layers, backgroundUrl } = get()
  const { width, height, backgroundColor } = quickTarget(get())
  const isClear = format === 'png' && transparent
  return enqueueThumbnailRender(() =>
    previewPorts.render({
      layers,
      canvasSize: { width, height },
      targetSize: { width: Math.round(width * scale), height: Math.round(height * scale) },
      mimeType: mimeTypes[format],
      quality: quality / 100,
      fullResolution: true,
      backgroundEnabled: !isClear,
      ...(!isClear && { backgroundColor, ...(backgroundUrl && { backgroundUrl }) }),
    }),
  )
}

const drawClear = (layers: readonly Layer[], size: Size): Promise<Blob> =>
  enqueueThumbnailRender(() =>
    previewPorts.render({
      layers,
      canvasSize: size,
      targetSize: size,
      mimeType: mimeTypes.png,
      fullResolution: true,
      backgroundEnabled: false,
    }),
  )

async function exportLayer(
  get: EditorGet,
  layerId: string,
  { failure, ending, make }: { failure: string; ending: string; make: (cut: LayerCutOut) => Promise<Blob> },
): Promise<void> {
  const { layers } = get()
  const layer = layers.find((one) => one.id === layerId)
  if (!layer) {
    console.error('Export layer failed: Layer not found')
    return
  }
  const cut = cutOutLayer(layers, layer)
  if (!cut) {
    console.warn('No renderable content in layer')
    return
  }
  try {
    download(await make(cut), `${cut.name}.${ending}`)
    toastService.success(`Exported ${cut.name}.${ending}`)
  } catch (error) {
    console.error(failure, error)
    toastService.error(`“${cut.name}” could not be exported.`)
  }
}

export const createExportSlice: SliceCreator<ExportActions> = (_set, get) => ({
  getQuickExportTarget: () => quickTarget(get()),
  renderQuickExportImage: (request) => renderQuickImage(get, request),
  exportLayerToPng: (layerId) =>
    exportLayer(get, layerId, {
      failure: 'Export layer failed:',
      ending: 'png',
      make: ({ layers, width, height }) => drawClear(layers, { width, height }),
    }),
  exportLayerToSvg: (layerId) =>
    exportLayer(get, layerId, {
      failure: 'Export layer to SVG failed:',
      ending: 'svg',
      make: async ({ layers, width, height }) => {
        const state = get()
        const values = buildResolverContext(state)
        const options = {
          rasterize: drawClear,
          resolveColor: (reference: unknown, literal: string) => resolveColorRef(reference, literal, values),
          languageCode: state.activeLanguageCode,
        }
        const text = await editorPorts.exports.writeSvg(layers[0]!, layers, { width, height }, options)
        return new Blob([text], { type: 'image/svg+xml' })
      },
    }),
})
