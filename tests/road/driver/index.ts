export {
  addBlankSlide,
  answerPath,
  dialogsGone,
  leaveDialog,
  nameNewFile,
  openNewFile,
  writeWords,
} from './firstFile.ts'
export { emptyFolder } from './files.ts'
export { between, black, changing, inkOnlyIn, litAgainst, type Box, type Picture } from './picture.ts'
export { start, type Program } from './program.ts'
export { sleep, within } from './within.ts'
export { addToPlaylist, presentFromLibrary, putInLibrary, putSlidesInLibrary, writeJson } from './library.ts'
export {
  chooseInField,
  colorAt,
  dragHandle,
  drawShape,
  enterInField,
  keepPicture,
  middleOf,
  openText,
  quickAdd,
  savedLayers,
} from './designing.ts'
