/** Packs of the catalogue as cards. With the content engine, so it loads when the first is made. */
export const loadSiteCards = () => import('./components/componentPreview.ts')
export const loadSitePanel = async () => (await import('./panel/SitePanel.tsx')).SitePanel
export const loadPageSectionsPanel = async () => (await import('./sections/PageSectionsPanel.tsx')).PageSectionsPanel
export const loadWebsiteScreen = async () => (await import('./editor/WebsiteScreen.tsx')).WebsiteScreen
