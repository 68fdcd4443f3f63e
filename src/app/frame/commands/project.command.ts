import { shownFileId } from '../../../hooks/documents/documentSlides.ts'
import { command } from '../../commands/command.ts'
import { saveBeforeLeaving } from '../../../hooks/saving/leaveProject.ts'
import { fileDialogs } from '../files/fileDialogs.ts'

export default [
  command({
    id: 'version-history',
    when: (state) => state.activeFileId !== null,
    run: ({ getState }) => fileDialogs.open({ kind: 'versions', fileId: shownFileId(getState())! }),
  }),
  command({
    id: 'check-design',
    title: 'Check Design...',
    menuAfter: 'version-history',
    when: (state) => state.activeFileId !== null,
    run: ({ getState }) => getState().openCheckDesignPanel(),
  }),
  command({
    id: 'reload',
    whileTyping: true,
    run: async () => {
      if (await saveBeforeLeaving()) location.reload()
    },
  }),
  command({
    id: 'quit',
    run: async () => {
      if (await saveBeforeLeaving()) window.close()
    },
  }),
]
