import { command } from '../../commands/command.ts'
import { fileDialogs } from '../files/fileDialogs.ts'
import { filePorts } from '../files/filePorts.ts'

export default [
  command({
    id: 'new-project',
    whileTyping: true,
    isThere: () => filePorts().NewProjectDialog !== null && filePorts().createProject !== null,
    run: () => fileDialogs.open({ kind: 'new-project' }),
  }),
  command({ id: 'new-page', isThere: () => filePorts().createPage !== null, run: () => filePorts().createPage!() }),
]
