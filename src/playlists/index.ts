import type { PlaylistRef } from '../services/playlists/records.ts'

export { AddPresentationDialog, CalendarEventPickerDialog, PlaylistDialogs, PlaylistPanel } from './PlaylistScreens.tsx'
export { flushPlaylists } from './flushPlaylists.ts'

export const playPresentation = async (ref: PlaylistRef): Promise<boolean> =>
  (await import('./running/runsheet.ts')).playOutsideRunsheet(ref)
