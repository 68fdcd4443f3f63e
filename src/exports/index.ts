import { joinFolderPorts } from '../hooks/projectFolder/folderPorts.ts'
import { joinExportNaming } from '../services/projectFolder/previews/exportCacheReaper.ts'
import { exportNaming } from './exportNames.ts'
import { ProjectExports } from './ProjectExports.ts'

joinExportNaming(exportNaming)
joinFolderPorts({ createExportManager: (projectPath, project) => new ProjectExports(projectPath, project) })

export { ExportDialogs } from './ExportDialogs.tsx'
export { ProjectExports }
