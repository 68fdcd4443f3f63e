import type { Point } from '../../fills/fill.ts'
import { createSideStore } from './sideStore.ts'

/** From where a layer stays to where it is gone, while a hand draws it. In units of the slide. */
export const gradientDragLine = createSideStore<{ start: Point; end: Point }>('gradientDragLine')
