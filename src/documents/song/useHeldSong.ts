import { useShallow } from 'zustand/react/shallow'
import type { HeldSong } from '../../hooks/documents/songHolders.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { SongSession } from '../session/SongSession.ts'

export function useHeldSong(session: SongSession): HeldSong {
  useEditorStore(useShallow(({ slides, files, documents }) => [slides, files, documents]))
  return session.read()
}
