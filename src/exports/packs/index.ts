export { generateDeliverables, offersDeliverable, writeProPresenterBundles } from './deliverables.ts'
export { buildPackListings } from './packManifests.ts'
export {
  generatePackExports,
  listFeaturedOptions,
  readPackSlides,
  type FeaturedImageOption,
  type PackSlides,
} from './packSlides.ts'
export { writeShortcutFiles } from './shortcutFiles.ts'
export { collectUsedFonts, type UsedFont } from '../usedFonts.ts'
