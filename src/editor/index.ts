export { DesignScreen } from './DesignScreen.tsx'
export { noGraphicsTexts, RenderEngineFallback } from './stage/RenderEngineFallback.tsx'
export { Stage } from './stage/Stage.tsx'
