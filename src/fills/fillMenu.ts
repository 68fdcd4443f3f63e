import { getEffectEntry } from './effectCatalog.ts'
import type { Fill, GenerativeRecipe, PaintFillType, VideoFill } from './fill.ts'
import { createMotionRecipe, listGenerators } from './generators/registry.ts'
import { recipeOf } from './motionFills.ts'

export interface FillMenuRow {
  type: PaintFillType
  label: string
  group: 'fill'
}

const row = (type: PaintFillType, label: string): FillMenuRow => ({ type, label, group: 'fill' })

export const FILL_TYPE_OPTIONS: readonly FillMenuRow[] = [
  row('color', 'Color'),
  row('gradient', 'Gradient'),
  row('image', 'Image'),
  row('video', 'Video'),
  row('repeat', 'Repeat'),
]
export const liveInputFillOption = row('video', 'Live Input')
export const motionFillOption = row('video', 'Motion fill')

const playing = (source: NonNullable<VideoFill['source']>): { video: VideoFill } => ({
  video: { src: '', fit: 'cover', playbackMode: 'loop', muted: true, source },
})

/** For `createFill`. The person then chooses the input. */
export const createLiveInputFillProps = () => playing({ kind: 'live-input', ref: { swatchId: '', source: 'project' } })

/** For `createFill`; with the first generator's first preset unless a recipe is given. */
export const createMotionFillProps = (recipe: GenerativeRecipe = createMotionRecipe(listGenerators()[0]!.id)!) =>
  playing({ kind: 'generative', recipe })

export const MAX_MOTION_FILLS = 4
export const MOTION_FILL_LIMIT_TEXT = `Max ${MAX_MOTION_FILLS} Motion fills per layer`
export const countMotionFills = (fills: readonly Fill[]): number => fills.filter(recipeOf).length

export const getFillTypeLabel = (type: string): string =>
  FILL_TYPE_OPTIONS.find((option) => option.type === type)?.label ?? getEffectEntry(type)?.label ?? type
