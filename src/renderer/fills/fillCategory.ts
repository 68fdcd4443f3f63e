import { isPaintFill, type Fill } from '../../fills/fill.ts'
import { warpTypes } from '../../fills/warpManifests.ts'

/** Effects that draw around the outline of what they act on. */
const silhouetteTypes = new Set(['glow', 'outer-glow', 'outline', 'bevel-emboss'])

type FillCategory = 'none' | 'warp' | 'generator' | 'silhouette' | 'adjustment'

/** How a row of a stack changes what the rows below it show; a paint doesn't. */
export function fillCategory({ type }: Pick<Fill, 'type'>): FillCategory {
  if (isPaintFill({ type })) return 'none'
  if (warpTypes.includes(type)) return 'warp'
  if (type === 'repeater') return 'generator'
  return silhouetteTypes.has(type) ? 'silhouette' : 'adjustment'
}
