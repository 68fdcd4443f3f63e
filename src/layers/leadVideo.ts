import type { VideoFill } from '../fills/fill.ts'
import type { Layer } from './layer.ts'

export interface LeadVideo extends Pick<VideoFill, 'assetHash' | 'src' | 'startTime' | 'endTime' | 'playbackRate'> {
  layerId: string
  fillId: string
  looping: boolean
  manualStart: boolean
}

/** The clip that a slide's length goes by: its background's, else the first one. */
export function findLeadVideoFill(layers: readonly Layer[]): LeadVideo | null {
  let first: LeadVideo | null = null
  for (const { id: layerId, tier, fills, shape, text, vector } of layers) {
    const own = [fills, shape?.fills, text?.fills, vector?.fills].flatMap((stack) => stack ?? [])
    const fill = own.find((one) => one.type === 'video' && one.visible && one.video)
    if (!fill) continue
    const { playbackMode = 'loop', manualStart = false, assetHash, src, startTime, endTime, playbackRate } = fill.video!
    const looping = playbackMode === 'loop' || playbackMode === 'bounce'
    const source = { assetHash, src, startTime, endTime, playbackRate }
    const lead = { layerId, fillId: fill.id, looping, manualStart, ...source }
    if (tier === 'background') return lead
    first ??= lead
  }
  return first
}
