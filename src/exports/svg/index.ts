export { importSvgFileAsVectorLayers, isPlainDrawing } from './importSvg.ts'
