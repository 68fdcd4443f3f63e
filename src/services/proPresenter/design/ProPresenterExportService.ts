import type { Size } from '../../../layers/mask.ts'
import { DEFAULT_CANVAS_SIZE } from '../../../model/canvasFormats.ts'
import { download } from '../../app/download.ts'
import { analyzeLayer, nativeTextStackStroke } from './analyzeLayer.ts'
import type { ProPresenterExportDesign } from './convertDesign.ts'
import { exportDesignsToProPresenter, type ExportRequest, type ProPresenterExport } from './designExporter.ts'
import { buildAttributes, buildTextContent, convertLayer, convertLayerToManifest } from './exportLayer.ts'
import { buildEffects } from './textLayer.ts'

export interface ProPresenterExportManifest {
  formatVersion: '3.0'
  schema: 'hesk-editor'
  generatedAt: string
  document: { id: string; name: string; dimensions: Size }
  designs: readonly ProPresenterExportDesign[]
}
export interface ProPresenterExportOptions extends Omit<ExportRequest, 'name'> {
  outputName?: string
  /** All when absent. */
  slideIds?: readonly string[] | undefined
}

export type ReportExport = (message: string, percent: number) => void

export const ProPresenterExportService = {
  analyzeLayer,
  nativeTextStackStroke,
  buildEffects,
  buildTextContent,
  buildAttributes,
  convertLayer,
  convertLayerToManifest,

  /** All designs in one file. */
  async export(
    designs: readonly ProPresenterExportDesign[],
    { projectId, ...options }: ProPresenterExportOptions & { outputName: string; projectId?: string | null },
    onProgress: ReportExport,
  ) {
    onProgress('Building manifest...', 10)
    const manifest = ProPresenterExportService.buildManifest(designs, { outputName: options.outputName, projectId })
    const { filename, blob, slideCount } = await exportManifestToProPresenter(manifest, {
      ...options,
      onProgress: (done, total) => onProgress('Exporting to ProPresenter...', 10 + (90 * done) / total),
    })
    onProgress('Export complete', 100)
    return [{ filename, blob, designCount: slideCount }]
  },

  buildManifest: (
    designs: readonly ProPresenterExportDesign[],
    { outputName, projectId }: { outputName: string; projectId?: string | null },
  ): ProPresenterExportManifest => ({
    formatVersion: '3.0',
    schema: 'hesk-editor',
    generatedAt: new Date().toISOString(),
    document: {
      id: projectId ?? 'unknown',
      name: outputName,
      dimensions: designs[0]?.dimensions ?? DEFAULT_CANVAS_SIZE,
    },
    designs,
  }),
}

export function exportManifestToProPresenter(
  { document, designs }: ProPresenterExportManifest,
  { outputName = document.name, slideIds, ...request }: ProPresenterExportOptions,
): Promise<ProPresenterExport> {
  const chosen = designs.filter(({ id }) => !slideIds || slideIds.includes(id))
  return exportDesignsToProPresenter(chosen, { ...request, name: outputName })
}

export async function downloadProPresenterExport(
  manifest: ProPresenterExportManifest,
  options: ProPresenterExportOptions,
): Promise<void> {
  const { blob, filename } = await exportManifestToProPresenter(manifest, options)
  download(blob, filename)
}
