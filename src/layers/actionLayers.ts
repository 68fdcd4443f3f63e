import type { Layer } from './layer.ts'

/** A button on the slide. */
export const isActionLayer = (layer: Layer): boolean => !!(layer as { action?: unknown }).action
