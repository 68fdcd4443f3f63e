export { CalendarEventPickerDialog, PlaylistDialogs, PlaylistPanel } from './PlaylistScreens.tsx'
export { flushPlaylists } from './flushPlaylists.ts'
