export { PackDialogs } from './PackDialogs.tsx'

export const loadCatalogBrowser = async () => (await import('./catalog/CatalogBrowser.tsx')).CatalogBrowser
export const loadPackOriginPanel = async () => (await import('./PackOriginPanel.tsx')).PackOriginPanel
