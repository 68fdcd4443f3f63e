import { lazy } from 'react'

// Not loaded on demand: whoever types at once would lose the first letters.
export { NewProjectDialog } from './NewProjectDialog.tsx'
export { DroppedFilesHost } from './dropped/DroppedFilesHost.tsx'
export { receiveArrivals } from './openArrived.ts'
export const ImportProjectDialog = lazy(async () => ({
  default: (await import('./ImportProjectDialog.tsx')).ImportProjectDialog,
}))
export const OpenProjectDialog = lazy(async () => ({
  default: (await import('./OpenProjectDialog.tsx')).OpenProjectDialog,
}))
