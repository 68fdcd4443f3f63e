import { command } from '../../../ui/commands/command.ts'
import { exportPackage } from '../../../projects/files/exportPackage.ts'
import {
  handleExportManifest,
  handleGenerateAllExports,
  handleManifestFile,
  handleShareAsFile,
} from '../../../projects/files/shareFile.ts'
import { projectFolder } from '../../../projects/projectFolder.ts'
import { pickFiles } from '../../../services/app/pickFiles.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'

export default [
  command({
    id: 'export-package',
    when: () => projectFolder().project !== null,
    run: exportPackage,
  }),
  command({
    id: 'share-standalone-hesk',
    run: ({ getState }) => handleShareAsFile(getState),
  }),
  command({
    id: 'generate-exports',
    isThere: () => projectFolder().exportManager !== null,
    run: handleGenerateAllExports,
  }),
  command({
    id: 'import-manifest',
    run: async () => {
      const [file] = await pickFiles('.json,application/json')
      if (file) await handleManifestFile(file)
    },
  }),
  command({
    id: 'export-manifest',
    title: 'Export Manifest...',
    menuAfter: 'generate-exports',
    isThere: () => useEditorStore.getState().manifest !== null,
    run: ({ getState }) => handleExportManifest(getState),
  }),
]
