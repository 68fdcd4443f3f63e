import type { Point } from '../../fills/fill.ts'
import { createSideStore } from './sideStore.ts'

/** In units of the slide. */
export interface PencilStroke {
  points: readonly Point[]
  color: string
  width: number
}
const store = createSideStore<PencilStroke>('pencilOverlay')

/** The line that the pencil is drawing. */
export const pencilOverlay = {
  ...store,
  push(point: Point): void {
    const stroke = store.get()
    if (stroke) store.set({ ...stroke, points: [...stroke.points, point] })
  },
}
