import { useSyncExternalStore } from 'react'
import type { Rect } from '../../geometry/transform.ts'
import { createSideStore } from './sideStore.ts'

export interface Creation extends Rect {
  /** Drawn from the upper left to the lower right, or back: what a line between the two looks like. */
  isFalling?: boolean
}
/** The box that a tool is dragging out, in units of the slide. */
export const creationOverlay = createSideStore<Creation>('creationOverlay')
export const useCreationOverlay = (): Creation | null =>
  useSyncExternalStore(creationOverlay.subscribe, creationOverlay.get)
