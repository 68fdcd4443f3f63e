export { ProPresenterPresentationThumbnail } from './ProPresenterPicture.tsx'
