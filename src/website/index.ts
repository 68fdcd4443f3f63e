/** Packs of the catalogue as cards. With the content engine, so it loads when the first is made. */
export const loadSiteCards = () => import('./components/componentPreview.ts')
