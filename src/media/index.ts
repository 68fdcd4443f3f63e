import { lazy } from 'react'

export { MediaDialogHost } from './MediaDialogHost.tsx'

// Each loads when it is first shown, inside a Suspense of whoever shows it.
const library = () => import('./library/MediaLibrary.tsx')
export const MediaLibrary = lazy(async () => ({ default: (await library()).MediaLibrary }))
export const MediaLibraryDialog = lazy(async () => ({ default: (await library()).MediaLibraryDialog }))
/** For a guest of a live session it shows the host's files. */
export const ProjectContentsView = lazy(async () => ({
  default: (await import('./contents/ProjectContentsView.tsx')).ProjectContentsView,
}))
export const MediaBin = lazy(async () => ({ default: (await import('./library/EditMediaTab.tsx')).EditMediaTab }))
