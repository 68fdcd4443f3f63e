export { createPresentationFromMedia, type NewContentLocation } from './createPresentationFromMedia.ts'
export { NewPresentationDialog } from './NewPresentationDialog.tsx'
