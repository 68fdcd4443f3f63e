import { useSyncExternalStore } from 'react'
import type { Rect } from '../../geometry/transform.ts'
import { createSideStore } from './sideStore.ts'

/** The box that a tool is dragging out, in units of the slide. */
export const creationOverlay = createSideStore<Rect>('creationOverlay')
export const useCreationOverlay = (): Rect | null =>
  useSyncExternalStore(creationOverlay.subscribe, creationOverlay.get)
