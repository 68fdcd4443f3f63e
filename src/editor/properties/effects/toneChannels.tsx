import { useEffect, useState } from 'react'
import type { ToneChannel } from '../../../fills/toneTables.ts'
import { isHistogramEmpty, normalizeHistogram } from '../../../renderer/engine/histogram.ts'
import type { LayerHistograms } from '../../../renderer/engine/pixelQueries.ts'
import { getSharedEngine } from '../../../renderer/engine/registry.ts'
import type { EditorProps } from './ParamControls.tsx'

/** Without a layer there is no histogram. */
export type ToneEditorProps = EditorProps & { layerId?: string | undefined }

export const channelLooks: Record<ToneChannel, { label: string; color: string }> = {
  composite: { label: 'RGB', color: '#d8d8d8' },
  red: { label: 'Red', color: '#ff6b6b' },
  green: { label: 'Green', color: '#5fc98b' },
  blue: { label: 'Blue', color: '#6ba8ff' },
}
export const plotLook = { display: 'block', width: '100%', background: '#141414', borderRadius: 4 }

const sampleEveryMs = 1500

/** The last sample of the layer that showed anything: a picture may still be loading, and a clip changes. */
export function useLayerHistograms(layerId: string | undefined): LayerHistograms | undefined {
  const [held, setHeld] = useState<{ layerId: string; histograms: LayerHistograms } | null>(null)
  useEffect(() => {
    if (!layerId) return undefined
    const sample = () => {
      try {
        const histograms = getSharedEngine().sampleLayerHistograms(layerId)
        if (!isHistogramEmpty(histograms.luminance)) setHeld({ layerId, histograms })
      } catch {
        // The next one may succeed.
      }
    }
    const timers = [setTimeout(sample), setInterval(sample, sampleEveryMs)]
    return () => timers.forEach((timer) => clearInterval(timer))
  }, [layerId])
  return held?.layerId === layerId ? held?.histograms : undefined
}
export const binsOf = (histograms: LayerHistograms | undefined, channel: ToneChannel): number[] | undefined =>
  histograms?.[channel === 'composite' ? 'luminance' : channel]

/** For a plot of 255 by 255. */
export function HistogramBars({
  bins,
  scale,
  ...look
}: {
  bins: number[]
  scale: 'linear' | 'log'
  stroke: string
  opacity?: number
}) {
  const bars = normalizeHistogram(bins, scale).map((height, level) => `M${level} 255v${-255 * height}`)
  return <path d={bars.join('')} strokeWidth={1.5} {...look} />
}
