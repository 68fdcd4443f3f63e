export {
  exportLayeredTile,
  type TileDesign,
  type TileExportFormat,
  type TileExportOptions,
} from './exportLayeredTile.ts'
export { createEngineTileRasterizer } from './tileRasterizer.ts'
export { loadGoogleFontServableCheck } from './tileText.ts'
