export { DeckImportDialogs } from './DeckImportDialogs.tsx'
export { withImportProgress } from './importProgress.ts'
export {
  chordProEnding,
  deckEndings,
  importChordProFile,
  requestDeckImport,
  showsImportSheet,
} from './importRequest.ts'
