import { lazy } from 'react'
import type { SongBuildRequest } from '../hooks/songs/songPresentation.ts'

export { ArrangementColumn } from './ArrangementColumn.tsx'
export type { EditedArrangement } from './ArrangementEditorDialog.tsx'
/** Loads when it is first shown: put it in a `Suspense`. */
export const ArrangementEditorDialog = lazy(async () => ({
  default: (await import('./ArrangementEditorDialog.tsx')).ArrangementEditorDialog,
}))
export const PlayOrderList = lazy(async () => ({ default: (await import('./PlayOrderList.tsx')).PlayOrderList }))
export const createSongInLibrary = async (song: Omit<SongBuildRequest, 'fileId'>) =>
  (await import('./songActions.ts')).createSongInLibrary(song)
