export { commandPalette } from './paletteState.ts'
export { palettePlaylist } from './playlistPort.ts'
export { PRESENTATION_DRAG_TYPE, usePresentationListDrop } from './presentationDrag.ts'
export type { NamedPresentation } from './types.ts'
