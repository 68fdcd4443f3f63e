export { MotionEditorPopover } from './motion/MotionEditorPopover.tsx'

/** With the engine, which nobody needs before the first slide. */
export const loadDesignScreen = async () => (await import('./DesignScreen.tsx')).DesignScreen
export { showAssets } from './sidePanels/rightTab.ts'
export const loadTimelineScreen = async () => (await import('./timeline/TimelineScreen.tsx')).TimelineScreen
export const loadVideoInputsList = async () => (await import('./inputs/VideoInputsList.tsx')).VideoInputsList
