import { command } from '../../../ui/commands/command.ts'
import { isDropboxOffered } from '../../../services/projectFolder/storage/dropbox/dropboxSettings.ts'
import { fileDialogs } from '../../../projects/files/fileDialogs.ts'
import { filePorts } from '../../../projects/files/filePorts.ts'
import {
  handleCloseProject,
  importPackage,
  handleImportProject,
  handleOpenFile,
  handleOpenFolder,
} from '../../../projects/files/openProject.ts'

export default [
  command({ id: 'open-file', whileTyping: true, run: handleOpenFile }),
  command({ id: 'open-folder', whileTyping: true, run: handleOpenFolder }),
  command({
    id: 'open-project',
    title: 'Open Project...',
    menuAfter: 'open-folder',
    run: () => fileDialogs.open({ kind: 'open-project' }),
  }),
  command({
    id: 'open-from-dropbox',
    title: 'Open from Dropbox...',
    menuAfter: 'open-folder',
    isThere: isDropboxOffered,
    run: () => fileDialogs.open({ kind: 'dropbox', mode: 'open' }),
  }),
  command({
    id: 'import-project',
    isThere: () => filePorts().ImportProjectDialog !== null,
    run: handleImportProject,
  }),
  command({ id: 'import-package', run: ({ getState }) => importPackage(getState) }),
  command({
    id: 'open-project-browser',
    run({ getState }) {
      getState().setViewingProject(null)
      getState().setEditorMode('projects')
    },
  }),
  command({
    id: 'close-project',
    whileTyping: true,
    run: ({ getState }) => handleCloseProject(getState),
  }),
]
