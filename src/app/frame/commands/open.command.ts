import { command } from '../../../ui/commands/command.ts'
import { isDropboxOffered } from '../../../services/projectFolder/storage/dropbox/dropboxSettings.ts'
import { fileDialogs } from '../../../projects/files/fileDialogs.ts'
import { filePorts } from '../../../projects/files/filePorts.ts'
import {
  closeProject,
  importPackage,
  importProject,
  openFile,
  openFolder,
} from '../../../projects/files/openProject.ts'

export default [
  command({ id: 'open-file', whileTyping: true, run: openFile }),
  command({ id: 'open-folder', whileTyping: true, run: openFolder }),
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
    run: importProject,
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
    run: ({ getState }) => closeProject(getState),
  }),
]
