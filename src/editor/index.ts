export { noGraphicsTexts, RenderEngineFallback } from './stage/RenderEngineFallback.tsx'
export { NameField } from './NameField.tsx'
export type { EditorPanel } from './panels.ts'

/** With the engine, which nobody needs before the first slide. */
export const loadDesignScreen = async () => (await import('./DesignScreen.tsx')).DesignScreen
