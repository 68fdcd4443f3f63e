import type { PlaylistRef } from '../services/playlists/records.ts'

export { AddPresentationDialog, CalendarEventPickerDialog, PlaylistDialogs, PlaylistPanel } from './PlaylistScreens.tsx'
export { flushPlaylists } from './flushPlaylists.ts'

/** Once: the playlist that ran last has its presentation in the console again, and "Next" goes on in it. */
export const followRunsheet = async (): Promise<void> => (await import('./running/followRunsheet.ts')).followRunsheet()

export const playPresentation = async (ref: PlaylistRef): Promise<boolean> =>
  (await import('./running/runsheet.ts')).playOutsideRunsheet(ref)
