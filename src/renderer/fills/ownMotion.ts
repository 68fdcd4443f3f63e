import type { Fill } from '../../fills/fill.ts'
import { warpTypes } from '../../fills/warpManifests.ts'
import { mediaKeyOf } from '../engine/mediaContinuity.ts'
import { recipeOf, stackStillTime } from '../../fills/motionFills.ts'

export const isWarp = ({ type }: Fill) => warpTypes.includes(type)
const hasDrift = ({ effect, warp }: Fill) => Object.keys(effect?.drift ?? warp?.drift ?? {}).length > 0

const playsMedia = (fill: Fill) => (fill.type === 'video' && !recipeOf(fill)) || !!mediaKeyOf(fill)?.startsWith('live')

const followsShowTime = (fill: Fill) =>
  !!recipeOf(fill) ||
  isWarp(fill) ||
  ['godray', 'crt', 'old-film'].includes(fill.type) ||
  fill.noise?.['animated'] === true ||
  hasDrift(fill)

/** Whether fills go on changing by themselves once they are painted. A still marker stops all but clips and inputs. */
export const movesByItself = (fills: readonly Fill[], stillT = stackStillTime(fills)): boolean =>
  fills.some((fill) => fill.visible && (playsMedia(fill) || (stillT === undefined && followsShowTime(fill))))
