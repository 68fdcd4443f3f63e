import { useEditorStore } from '../../hooks/useEditorStore.ts'

/** For a project that somebody named and that holds no file yet. */
export const useEmptyProjectInvitation = (): string | null =>
  useEditorStore(({ files, currentProjectName: name }) =>
    !files.length && name && name !== 'Untitled' ? `${name} is ready. What goes into it?` : null,
  )
