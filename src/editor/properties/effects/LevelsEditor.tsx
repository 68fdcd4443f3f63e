import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useState, type PointerEvent } from 'react'
import { toneChannels, type ToneChannel } from '../../../fills/toneTables.ts'
import { Caption } from '../../../ui/fields/fieldLayout.tsx'
import { followPointer, shareAcross } from '../../../ui/fields/followPointer.ts'
import { NumberField } from '../../../ui/fields/NumberField.tsx'
import { SelectField } from '../../../ui/fields/SelectField.tsx'
import {
  autoLevelsRange,
  boundsOf,
  levelOf,
  readLevels,
  unchangedLevels,
  withHandleAt,
  withLevel,
  type LevelsChannel,
} from './levels.ts'
import {
  binsOf,
  channelLooks,
  HistogramBars,
  plotLook,
  useLayerHistograms,
  type ToneEditorProps,
} from './toneChannels.tsx'

type Field = keyof LevelsChannel
const fields: Record<Field, { label: string; handle: string; color: string }> = {
  inputBlack: { label: 'Input black', handle: 'Input black point', color: '#111' },
  gamma: { label: 'Gamma', handle: 'Gamma midpoint', color: '#888' },
  inputWhite: { label: 'Input white', handle: 'Input white point', color: '#f4f4f4' },
  outputBlack: { label: 'Output black', handle: 'Output black point', color: '#111' },
  outputWhite: { label: 'Output white', handle: 'Output white point', color: '#f4f4f4' },
}

interface BarProps {
  shown: readonly Field[]
  levels: LevelsChannel
  onChange: (levels: LevelsChannel) => void
  onCommit: () => void
}

interface HandleProps {
  label: string
  value: number
  /** From 0 to 1 along the ramp. */
  x: number
  color: string
  active: boolean
  onPointerDown: (press: PointerEvent<Element>) => void
}
const LevelsHandle = ({ label, value, x, color, active, onPointerDown }: HandleProps) => (
  <svg
    role="slider"
    aria-label={label}
    aria-valuenow={value}
    width={16}
    height={20}
    onPointerDown={onPointerDown}
    style={{ position: 'absolute', left: `calc(${100 * x}% - 8px)`, cursor: 'ew-resize', touchAction: 'none' }}
  >
    <path d="M8 8l6 11h-12z" fill={active ? '#ffb020' : color} stroke="#aaa" />
  </svg>
)

interface FieldProps extends Omit<BarProps, 'shown'> {
  field: Field
}
const LevelsNumberField = ({ field, levels, onChange, onCommit }: FieldProps) => (
  <NumberField
    {...boundsOf(levels, field)}
    {...(field === 'gamma' && { decimals: 2, step: 0.01 })}
    clamps
    label={fields[field].label}
    shortLabel={null}
    value={levels[field]}
    onChange={(value) => onChange(withLevel(levels, field, value))}
    onCommit={onCommit}
  />
)

/** A ramp of greys with a handle for each field, and the same fields as numbers. */
function LevelsBar({ shown, levels, onChange, onCommit }: BarProps) {
  const [dragged, setDragged] = useState<Field | null>(null)
  const drag = (press: PointerEvent<Element>, field: Field) => {
    const bar = press.currentTarget.parentElement!.getBoundingClientRect()
    setDragged(field)
    followPointer(press, {
      onMove: ({ clientX }) => onChange(withHandleAt(levels, field, 255 * shareAcross(bar, clientX))),
      onEnd: (hasMoved) => {
        setDragged(null)
        if (hasMoved) onCommit()
      },
    })
  }
  return (
    <>
      <Box
        sx={{
          position: 'relative',
          height: 20,
          mx: 0.75,
          background: 'linear-gradient(90deg, #000, #fff) 0 0 / 100% 9px no-repeat',
        }}
      >
        {shown.map((field) => (
          <LevelsHandle
            key={field}
            label={fields[field].handle}
            value={levels[field]}
            x={levelOf(levels, field) / 255}
            color={fields[field].color}
            active={dragged === field}
            onPointerDown={(press) => drag(press, field)}
          />
        ))}
      </Box>
      <Box sx={{ display: 'flex', justifyContent: 'space-between', '& > label': { width: 54 } }}>
        {shown.map((field) => (
          <LevelsNumberField key={field} {...{ field, levels, onChange, onCommit }} />
        ))}
      </Box>
    </>
  )
}

const channelOptions = toneChannels.map((channel) => [channel, channelLooks[channel].label] as const)
const buttonLook = { minWidth: 0, px: 0.75, fontSize: 'var(--font-size-sm)' }

interface HistogramProps extends Pick<LevelsChannel, 'inputBlack' | 'inputWhite'> {
  /** Absent until the layer was sampled. */
  bins: number[] | undefined
  scale: 'linear' | 'log'
  color: string
  isAwaited: boolean
}
/** What lies outside the input points is shaded. */
const LevelsHistogram = ({ bins, scale, color, inputBlack, inputWhite, isAwaited }: HistogramProps) => (
  <Box sx={{ position: 'relative', mx: 0.75, mb: -0.5 }}>
    <svg aria-hidden viewBox="0 0 255 255" preserveAspectRatio="none" style={{ ...plotLook, height: 76 }}>
      {bins && <HistogramBars bins={bins} scale={scale} stroke={color} />}
      <path d={`M0 0H${inputBlack}V255H0zM255 0H${inputWhite}V255H255z`} opacity={0.45} />
    </svg>
    {!bins && isAwaited && (
      <Box sx={{ position: 'absolute', inset: 0, display: 'grid', placeItems: 'center', fontSize: 11, color: '#999' }}>
        Sampling…
      </Box>
    )}
  </Box>
)

/** `values` holds a record for each channel that has one. */
export function LevelsEditor({ layerId, values, onChange, onCommit }: ToneEditorProps) {
  const [channel, setChannel] = useState<ToneChannel>('composite')
  const [isLog, setIsLog] = useState(false)
  const bins = binsOf(useLayerHistograms(layerId), channel)
  const levels = readLevels(values[channel] as object | undefined)
  const write = (next: LevelsChannel) => onChange({ [channel]: next })
  const choose = (range: Partial<LevelsChannel>) => {
    write({ ...unchangedLevels, ...range })
    onCommit()
  }
  const button = (label: string, title: string, act: () => void, disabled = false) => (
    <Button size="small" color="inherit" aria-label={label} {...{ title, disabled }} onClick={act} sx={buttonLook}>
      {label}
    </Button>
  )
  const bar = { levels, onChange: write, onCommit }
  return (
    <>
      <Box sx={{ display: 'flex', gap: 0.25, '& > label': { flex: 1 } }}>
        <SelectField
          label="Levels channel"
          showsLabel={false}
          value={channel}
          options={channelOptions}
          onChange={setChannel}
        />
        {button(isLog ? 'Log' : 'Lin', isLog ? 'Logarithmic histogram' : 'Linear histogram', () => setIsLog(!isLog))}
        {button('Auto', 'Enhance per channel contrast (0.1% clip)', () => choose(autoLevelsRange(bins!)), !bins)}
        {button('Reset', 'Reset this channel', () => choose({}))}
      </Box>
      <Caption>Input Levels</Caption>
      <LevelsHistogram
        bins={bins}
        scale={isLog ? 'log' : 'linear'}
        color={channelLooks[channel].color}
        inputBlack={levels.inputBlack}
        inputWhite={levels.inputWhite}
        isAwaited={layerId !== undefined}
      />
      <LevelsBar shown={['inputBlack', 'gamma', 'inputWhite']} {...bar} />
      <Caption>Output Levels</Caption>
      <LevelsBar shown={['outputBlack', 'outputWhite']} {...bar} />
    </>
  )
}
