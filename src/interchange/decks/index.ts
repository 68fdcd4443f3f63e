export { DeckImportDialogs } from './DeckImportDialogs.tsx'
