import { command } from '../ui/commands/command.ts'
import { folderState } from '../hooks/projectFolder/folderState.ts'
import { getProjectFileService } from '../services/projectFolder/project/ProjectFileService.ts'
import { mediaDialogs } from './mediaDialogs.ts'

const hasProject = () => folderState.getState().projectService !== null

export default [
  command({
    id: 'project-contents',
    title: 'Project Contents...',
    menuAfter: 'open-project-browser',
    when: () => hasProject() || folderState.getState().isRemoteWorkspaceMounted,
    run: () => mediaDialogs.open('contents'),
  }),
  command({
    id: 'clean-up-assets',
    title: 'Clean Up Assets...',
    menuAfter: 'export-package',
    when: () => hasProject() && !getProjectFileService().isReadOnly(),
    run: () => mediaDialogs.open('cleanup'),
  }),
]
