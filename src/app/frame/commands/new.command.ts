import { command, type Command } from '../../../ui/commands/command.ts'
import { fileDialogs } from '../../../projects/files/fileDialogs.ts'
import { filePorts } from '../../../projects/files/filePorts.ts'
import { handleNewPage, type NewFileKind } from '../../../projects/files/newFile.ts'

const newFile = (id: string, kind: NewFileKind): Command =>
  command({ id, whileTyping: true, run: () => fileDialogs.open({ kind: 'new-file', fileKind: kind }) })

export default [
  newFile('new-file', 'presentation'),
  newFile('new-file:design', 'design'),
  newFile('new-file:document', 'document'),
  newFile('new-file:presentation', 'presentation'),
  newFile('new-file:print', 'print'),
  // A post is a design of another size.
  newFile('new-file:social', 'design'),
  newFile('new-file:video', 'video'),
  command({ id: 'new-page', run: handleNewPage }),
  command({
    id: 'new-project',
    whileTyping: true,
    isThere: () => filePorts().NewProjectDialog !== null,
    run: () => fileDialogs.open({ kind: 'new-project' }),
  }),
]
