export { CalendarEventPickerDialog, PlaylistDialogs, PlaylistPanel } from './PlaylistScreens.tsx'
