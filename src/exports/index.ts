import { editorPorts } from '../hooks/editorStore/ports.ts'
import { joinFolderPorts } from '../hooks/projectFolder/folderPorts.ts'
import { joinExportNaming } from '../services/projectFolder/previews/exportNaming.ts'
import { exportNaming } from './exportNames.ts'
import { ProjectExports } from './ProjectExports.ts'
import { folderState } from '../hooks/projectFolder/folderState.ts'
import { savingPorts } from '../hooks/saving/savingPorts.ts'

joinExportNaming(exportNaming)
joinFolderPorts({ createExportManager: (projectPath, project) => new ProjectExports(projectPath, project) })
savingPorts.media.refreshExports = (fileId) => {
  const { exportManager } = folderState.getState()
  return exportManager instanceof ProjectExports ? exportManager.followSavedFile(fileId) : undefined
}
editorPorts.exports.writeSvg = async (...layer) => (await import('./svg/layerSvg.ts')).buildLayerSvgDocument(...layer)

export { ExportDialogs } from './ExportDialogs.tsx'
export { ProjectExports }
export { renderSlideToBlob } from './exportRender.ts'
export { joinExportPorts } from './exportPorts.ts'
export { defaultDocumentOptions, type ChordChartPdfOptions, type DocumentPdfOptions } from './pdf/pdfOptions.ts'
export { resolvePdfSaveTarget, saveExport } from './saveTarget.ts'
