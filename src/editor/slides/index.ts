export { isMediaDrag, isTakenDrop } from '../canvas/canvasDrop.ts'
export { computeGridDropIndex } from './gridDropIndex.ts'
export { SlideBuildDots } from './SlideBuildDots.tsx'
export { useSlideVideoLengths } from './useSlideVideoLengths.ts'
