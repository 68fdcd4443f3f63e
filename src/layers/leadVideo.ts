import type { Fill } from '../fills/fill.ts'
import { recipeOf } from '../fills/motionFills.ts'
import { getLayerFills } from './fillLists.ts'
import type { Layer } from './layer.ts'

export interface LeadVideo {
  layerId: string
  fillId: string
  assetHash?: string
  src?: string
  /** It never ends by itself. */
  looping: boolean
  manualStart: boolean
  startTime?: number
  endTime?: number
  playbackRate?: number
}

function record(layer: Layer, { id, video }: Fill): LeadVideo {
  const { assetHash, src, playbackMode = 'loop', manualStart = false, startTime, endTime, playbackRate } = video!
  return {
    layerId: layer.id,
    fillId: id,
    ...(assetHash && { assetHash }),
    ...(src && { src }),
    looping: playbackMode === 'loop' || playbackMode === 'bounce',
    manualStart,
    ...(startTime !== undefined && { startTime }),
    ...(endTime !== undefined && { endTime }),
    ...(playbackRate !== undefined && { playbackRate }),
  }
}

/** The clip that a slide lasts as long as: that of its background, else the first one. Generated motion has no end. */
export function findLeadVideoFill(layers: readonly Layer[]): LeadVideo | null {
  const clips = layers.flatMap((layer) => {
    const fill = getLayerFills(layer).find((one) => one.type === 'video' && one.video && !recipeOf(one))
    return fill ? [{ layer, fill }] : []
  })
  const lead = clips.find(({ layer }) => layer.tier === 'background') ?? clips[0]
  return lead ? record(lead.layer, lead.fill) : null
}
