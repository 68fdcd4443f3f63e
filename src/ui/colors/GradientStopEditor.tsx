import Button from '@mui/material/Button'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { RgbaColorPicker, RgbColorPicker, type RgbColor } from 'react-colorful'
import type { ColorStop } from '../../fills/fill.ts'
import { CommitTextField } from '../fields/CommitTextField.tsx'
import { WithButtons } from '../fields/fieldLayout.tsx'
import { LabeledSlider, PercentSlider } from '../fields/LabeledSlider.tsx'
import { SegmentedControl, segmentsOf } from '../fields/SegmentedControl.tsx'
import { hexToHsl, hexToRgb, hslToHex, rgbToHex, type Channels } from './colorModels.ts'
import { EyedropperButton } from './EyedropperButton.tsx'
import { SwatchPalette } from './SwatchPalette.tsx'
import { useThrottledCallback } from './useThrottledCallback.ts'

export type ColorMode = 'hex' | 'rgb' | 'hsl'
const modes = segmentsOf<ColorMode>({ hex: 'HEX', rgb: 'RGB', hsl: 'HSL' })
const models = {
  rgb: {
    read: hexToRgb,
    write: rgbToHex,
    sliders: [
      ['R', 255],
      ['G', 255],
      ['B', 255],
    ],
  },
  hsl: {
    read: hexToHsl,
    write: hslToHex,
    sliders: [
      ['H', 360, '°'],
      ['S', 100, '%'],
      ['L', 100, '%'],
    ],
  },
} as const

interface ChannelProps {
  model: keyof typeof models
  color: string
  onChange: (color: string) => void
  onCommit: () => void
}

function ChannelSliders({ model, color, onChange, onCommit }: ChannelProps) {
  const { read, write, sliders } = models[model]
  const [own, setOwn] = useState(() => read(color))
  // A grey has no hue to read back: the sliders would jump while one of them passes through it.
  const channels = write(own) === color ? own : read(color)
  const change = (at: number, value: number) => {
    const next = channels.with(at, value) as Channels
    setOwn(next)
    onChange(write(next))
  }
  return sliders.map(([label, max, unit], at) => (
    <LabeledSlider
      key={label}
      {...{ label, max, unit, onCommit }}
      min={0}
      value={Math.round(channels[at]!)}
      onChange={(value) => change(at, value)}
    />
  ))
}

interface Props {
  /** With the colour that is painted. */
  stop: ColorStop
  hasOpacity: boolean
  mode: ColorMode
  onModeChange: (mode: ColorMode) => void
  onChange: (patch: Partial<ColorStop>) => void
  onCommit: () => void
  /** Absent while the stop must stay. */
  onDelete: (() => void) | undefined
}

/** The colour and the place of one stop of a gradient or a gradient map. */
export function GradientStopEditor({ stop, hasOpacity, mode, onModeChange, onChange, onCommit, onDelete }: Props) {
  const isOwed = useRef(false)
  const write = (patch: Partial<ColorStop>) => {
    isOwed.current = true
    onChange(patch)
  }
  const send = useThrottledCallback(write)
  const commit = () => {
    send.flush()
    if (isOwed.current) onCommit()
    isOwed.current = false
  }
  const commitAtEnd = useEffectEvent(commit)
  useEffect(() => () => commitAtEnd(), [])
  const pick = (patch: Partial<ColorStop>) => {
    write(patch)
    commit()
  }
  const { color, opacity } = stop
  const [r, g, b] = hexToRgb(color)
  const recolor = (next: string) => write({ color: next })
  const hexOf = (rgb: RgbColor) => rgbToHex([rgb.r, rgb.g, rgb.b])
  return (
    <>
      {hasOpacity ? (
        <RgbaColorPicker
          color={{ r, g, b, a: opacity }}
          onChange={(next) => send.call({ color: hexOf(next), opacity: next.a })}
        />
      ) : (
        <RgbColorPicker color={{ r, g, b }} onChange={(next) => send.call({ color: hexOf(next) })} />
      )}
      <WithButtons>
        <SegmentedControl label="Color model" options={modes} value={mode} onChange={onModeChange} />
        <div>
          <EyedropperButton onColorPick={(picked) => pick({ color: picked })} />
        </div>
      </WithButtons>
      {mode === 'hex' ? (
        <CommitTextField
          label="Hex"
          commitOnValidHex
          isRightAligned
          value={color}
          onChange={recolor}
          onCommit={commit}
        />
      ) : (
        <ChannelSliders key={mode} model={mode} color={color} onChange={recolor} onCommit={commit} />
      )}
      <PercentSlider label="Position" value={stop.offset} onChange={(offset) => write({ offset })} onCommit={commit} />
      <SwatchPalette currentColor={color} onPick={(picked, colorRef) => pick({ color: picked, colorRef })} />
      {onDelete && (
        <Button size="small" color="error" onClick={onDelete}>
          Delete Stop
        </Button>
      )}
    </>
  )
}
