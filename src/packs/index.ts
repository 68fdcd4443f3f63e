import { lazy } from 'react'

export { PackDialogs } from './PackDialogs.tsx'

/** Loads when it is first shown: put it in a `Suspense`. */
export const PackPage = lazy(async () => ({ default: (await import('./catalog/PackPage.tsx')).PackPage }))
export const loadCatalogBrowser = async () => (await import('./catalog/CatalogBrowser.tsx')).CatalogBrowser
export const loadPackOriginPanel = async () => (await import('./PackOriginPanel.tsx')).PackOriginPanel
