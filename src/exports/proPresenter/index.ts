export { createDesignPainter } from './designPainter.ts'
