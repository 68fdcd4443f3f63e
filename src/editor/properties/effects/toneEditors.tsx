import Box from '@mui/material/Box'
import ToggleButton from '@mui/material/ToggleButton'
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup'
import { useState } from 'react'
import { color, slider, toggle } from '../../../fills/effectParams.ts'
import { toneChannels, type MapStop, type ToneChannel } from '../../../fills/toneTables.ts'
import { normalizeHistogram } from '../../../renderer/engine/histogram.ts'
import { getSharedEngine } from '../../../renderer/engine/registry.ts'
import { ParamControls, type EditorProps } from './ParamControls.tsx'

export type ToneEditorProps = EditorProps & { layerId: string }

const channelLabels: Record<ToneChannel, string> = { composite: 'RGB', red: 'Red', green: 'Green', blue: 'Blue' }
export const plotLook = { display: 'block', width: '100%', border: '1px solid var(--border-default)', borderRadius: 4 }

/** The channel that is edited, the buttons that choose it, and its histogram for a plot of 255 by 255. */
export function useToneChannel(layerId: string) {
  const [channel, setChannel] = useState<ToneChannel>('composite')
  // Of the layer without its filters, so it stays true while they are edited.
  const [histograms] = useState(() => getSharedEngine().sampleLayerHistograms(layerId))
  const heights = normalizeHistogram(histograms[channel === 'composite' ? 'luminance' : channel], 'log')
  const bars = heights.map((height, level) => `M${level} 255v${-255 * height}`).join('')
  const chooser = (
    <ToggleButtonGroup
      exclusive
      fullWidth
      size="small"
      aria-label="Channel"
      value={channel}
      onChange={(_event, next: ToneChannel | null) => next && setChannel(next)}
    >
      {toneChannels.map((name) => (
        <ToggleButton key={name} value={name} sx={{ py: 0.25, textTransform: 'none' }}>
          {channelLabels[name]}
        </ToggleButton>
      ))}
    </ToggleButtonGroup>
  )
  return { channel, chooser, histogram: <path d={bars} stroke="currentColor" strokeWidth={1.5} opacity={0.25} /> }
}

export function LevelsEditor({ layerId, values, onChange, onCommit }: ToneEditorProps) {
  const { channel, chooser, histogram } = useToneChannel(layerId)
  const whole = { inputBlack: 0, inputWhite: 255, gamma: 1, outputBlack: 0, outputWhite: 255 }
  const range = { ...whole, ...(values[channel] as object | undefined) }
  const params = [
    slider('inputBlack', 'Black point', [0, 254], 0),
    slider('gamma', 'Midtones', [0.1, 4, 0.01], 1),
    slider('inputWhite', 'White point', [1, 255], 255),
    slider('outputBlack', 'Output black', [0, 255], 0),
    slider('outputWhite', 'Output white', [0, 255], 255),
  ]
  return (
    <>
      {chooser}
      <svg aria-hidden viewBox="0 0 255 255" preserveAspectRatio="none" style={{ ...plotLook, height: 64 }}>
        {histogram}
        <path d={`M${range.inputBlack} 0v255M${range.inputWhite} 0v255`} stroke="var(--accent-main)" strokeWidth={2} />
      </svg>
      <ParamControls
        key={channel}
        params={params}
        values={range}
        onChange={(patch) => onChange({ [channel]: { ...range, ...patch } })}
        onCommit={onCommit}
      />
    </>
  )
}

export function GradientMapEditor({ values, onChange, onCommit }: ToneEditorProps) {
  const stops = ((values['stops'] ?? []) as MapStop[]).toSorted((one, other) => one.position - other.position)
  const nameOf = (index: number) =>
    index === 0 ? 'Shadows' : index === stops.length - 1 ? 'Highlights' : `Midtone ${index}`
  const recolor = (patch: Record<string, unknown>) =>
    onChange({
      stops: stops.map((stop, index) => (index in patch ? { position: stop.position, color: patch[index] } : stop)),
    })
  const ramp = stops.map((stop) => `${stop.color} ${stop.position * 100}%`).join()
  return (
    <>
      <Box
        style={{
          ...plotLook,
          height: 16,
          background: `linear-gradient(to ${values['reversed'] ? 'left' : 'right'}, ${ramp})`,
        }}
      />
      <ParamControls
        params={stops.map((stop, index) => color(String(index), nameOf(index), stop.color))}
        values={{}}
        onChange={recolor}
        onCommit={onCommit}
      />
      <ParamControls params={[toggle('reversed', 'Reverse', false)]} {...{ values, onChange, onCommit }} />
    </>
  )
}
