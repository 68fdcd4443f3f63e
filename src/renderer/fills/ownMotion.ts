import { warpTypes } from '../../fills/createFill.ts'
import type { Fill } from '../../fills/fill.ts'
import { mediaKeyOf } from '../engine/mediaContinuity.ts'

export const isWarp = ({ type }: Fill) => warpTypes.includes(type)
const hasDrift = ({ effect, warp }: Fill) => Object.keys(effect?.drift ?? warp?.drift ?? {}).length > 0

/** Whether a fill goes on changing by itself once it is painted. */
export const movesByItself = (fill: Fill): boolean =>
  fill.visible &&
  (fill.type === 'video' ||
    !!mediaKeyOf(fill)?.startsWith('live') ||
    (isWarp(fill) && !fill.warp?.still) ||
    ['godray', 'crt', 'old-film'].includes(fill.type) ||
    fill.noise?.['animated'] === true ||
    hasDrift(fill))
