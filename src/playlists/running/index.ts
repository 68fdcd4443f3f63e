export { deckLoaded } from './consoleLoader.ts'
export { loadPlaylistItemPresentation } from './loadPresentation.ts'
export { usePcoLiveDrive } from './pcoLiveDrive.ts'
export { ovcSetActiveItemId, ovcSetSelectedItemId, ovcSelectActivePlaylist } from './runsheet.ts'
