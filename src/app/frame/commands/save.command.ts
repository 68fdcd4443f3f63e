import { command } from '../../../ui/commands/command.ts'
import { hasHost } from '../../../services/app/hasHost.ts'
import { canPickFolders } from '../../../services/projectFolder/storage/directoryHandleStore.ts'
import { isDropboxOffered } from '../../../services/projectFolder/storage/dropbox/dropboxSettings.ts'
import {
  handleSave,
  saveAs,
  handleSaveProjectToFolder,
  handleSaveToDropbox,
} from '../../../projects/files/saveProject.ts'

export default [
  command({ id: 'save', whileTyping: true, run: ({ getState }) => handleSave(getState) }),
  command({ id: 'save-as', whileTyping: true, run: ({ getState }) => saveAs(getState) }),
  command({
    id: 'save-to-folder',
    title: 'Save to Folder...',
    menuAfter: 'save-as',
    isThere: () => !hasHost() && canPickFolders(),
    run: handleSaveProjectToFolder,
  }),
  command({
    id: 'save-to-dropbox',
    title: 'Save to Dropbox...',
    menuAfter: 'save-as',
    isThere: isDropboxOffered,
    run: handleSaveToDropbox,
  }),
]
