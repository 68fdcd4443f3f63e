import { shownFileId } from '../../../hooks/documents/documentSlides.ts'
import { command } from '../../../ui/commands/command.ts'
import { saveBeforeLeaving } from '../../../hooks/saving/leaveProject.ts'
import { versionedPathOf } from '../../../hooks/saving/restoreVersion.ts'
import { fileDialogs } from '../../../projects/files/fileDialogs.ts'
import { hasHost } from '../../../services/app/hasHost.ts'
import { saveBeforeReload } from '../../../ui/errors/saveBeforeReload.ts'

export default [
  command({
    id: 'version-history',
    // A draft has none yet, and those of a project that another window shares are there.
    when: (state) => versionedPathOf(shownFileId(state) ?? '') !== null,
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
      // Playlists too, and what is typed in a field that writes when it is left.
      await saveBeforeReload()
      if (await saveBeforeLeaving()) location.reload()
    },
  }),
  command({
    id: 'quit',
    whileTyping: true,
    run: async () => {
      // The host saves before it closes a window, and asks about what is left: nobody is asked twice.
      if (hasHost() || (await saveBeforeLeaving())) window.close()
    },
  }),
]
