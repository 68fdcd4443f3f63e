import BookmarkAddOutlined from '@mui/icons-material/BookmarkAddOutlined'
import Close from '@mui/icons-material/Close'
import SwapHoriz from '@mui/icons-material/SwapHoriz'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import { useState } from 'react'
import { createFill } from '../../fills/createFill.ts'
import type { GradientFill } from '../../fills/fill.ts'
import { AngleKnob } from '../fields/AngleKnob.tsx'
import { FieldButton } from '../fields/FieldButton.tsx'
import { Disclosure, Pair } from '../fields/fieldLayout.tsx'
import { IconToggle } from '../fields/IconToggle.tsx'
import { PercentSlider } from '../fields/LabeledSlider.tsx'
import { SegmentedControl, segmentsOf } from '../fields/SegmentedControl.tsx'
import { createPresetStore, type Preset } from '../presets/presetStore.ts'
import { SaveNameRow } from '../presets/SaveNameRow.tsx'
import { usePresets } from '../presets/usePresets.ts'
import { squareLook } from './ColorSquare.tsx'
import { GradientStopBar } from './GradientStopBar.tsx'
import { gradientCss, resolveStops } from './gradientStops.ts'
import { useFillSwatchContext } from './useBoundColor.ts'

function builtIn(name: string, form: number | 'radial', colors: string[]): Preset<GradientFill> {
  const colorStops = colors.map((color, at) => ({ offset: at / (colors.length - 1), color, opacity: 1 }))
  const shape = form === 'radial' ? { type: form } : { type: 'linear' as const, angle: form }
  return { id: `gradient-${name.toLowerCase()}`, name, value: { enabled: true, ...shape, colorStops } }
}
const gradientPresets = createPresetStore({
  storageKey: 'hesk-gradient-presets',
  idPrefix: 'gradient',
  builtIns: [
    builtIn('Sunrise', 90, ['#3b2a78', '#d9577e', '#ffc46b']),
    builtIn('Ocean', 45, ['#0b2a5b', '#12a5c9']),
    builtIn('Forest', 90, ['#0c2b1f', '#3f8f5b']),
    builtIn('Gold', 30, ['#8a5a12', '#f6d77a', '#a8741c']),
    builtIn('Night', 90, ['#05060f', '#232a5c']),
    builtIn('Spot', 'radial', ['#5a6478', '#0a0c12']),
  ],
})

const tileLook = { ...squareLook, width: '100%', height: 24, alignItems: 'end', fontSize: 9, color: '#fff' }
const holderLook = {
  position: 'relative',
  '& .delete': { opacity: 0 },
  '&:hover .delete, & .delete:focus-within': { opacity: 1 },
}

interface TileProps {
  preset: Preset<GradientFill>
  onApply: () => void
  onDelete: () => void
}
const GradientPresetTile = ({ preset, onApply, onDelete }: TileProps) => (
  <Box sx={holderLook}>
    <ButtonBase
      onClick={onApply}
      sx={tileLook}
      style={{ background: gradientCss(preset.value), textShadow: '0 0 3px #000' }}
    >
      {preset.name}
    </ButtonBase>
    {!preset.isBuiltIn && (
      <Box
        className="delete"
        sx={{
          position: 'absolute',
          top: -6,
          right: -6,
          display: 'flex',
          borderRadius: '50%',
          bgcolor: 'var(--bg-surface)',
        }}
      >
        <FieldButton name={`Delete preset ${preset.name}`} isDestructive onClick={onDelete}>
          <Close />
        </FieldButton>
      </Box>
    )}
  </Box>
)

function GradientPresets({ gradient, onApply }: { gradient: GradientFill; onApply: (gradient: GradientFill) => void }) {
  const { presets, addPreset, deletePreset } = usePresets(gradientPresets)
  const [isSaving, setIsSaving] = useState(false)
  const context = useFillSwatchContext()
  // Presets serve every project, and the swatches of this one are known in no other.
  const colorStops = resolveStops(gradient.colorStops, context).map(({ colorRef: _followed, ...stop }) => stop)
  return (
    <>
      <Box sx={{ display: 'grid', gridTemplateColumns: 'repeat(4, minmax(0, 1fr))', gap: 0.5 }}>
        {presets.map((preset) => (
          <GradientPresetTile
            key={preset.id}
            preset={preset}
            onApply={() => onApply(structuredClone(preset.value))}
            onDelete={() => deletePreset(preset.id)}
          />
        ))}
        <FieldButton name="Save current as preset" isOn={isSaving} onClick={() => setIsSaving(!isSaving)}>
          <BookmarkAddOutlined />
        </FieldButton>
      </Box>
      {isSaving && (
        <SaveNameRow
          onSave={(name) => addPreset(name, { ...gradient, colorStops })}
          onClose={() => setIsSaving(false)}
        />
      )}
    </>
  )
}

interface Props {
  value: GradientFill | undefined
  onChange: (gradient: GradientFill) => void
  /** Once at the end of each edit. */
  onCommit: () => void
}
const forms = segmentsOf({ linear: 'Linear', radial: 'Radial' })

/** All of a gradient: its colours, its form and where it lies in its box. */
export function GradientPicker({ value, onChange, onCommit }: Props) {
  const gradient = value?.colorStops ? value : createFill('gradient').gradient!
  const { type, angle = 0, colorStops } = gradient
  const write = (patch: Partial<GradientFill>) => onChange({ ...gradient, ...patch, enabled: true })
  const choose = (patch: Partial<GradientFill>) => {
    write(patch)
    onCommit()
  }
  const reverse = () =>
    choose({ colorStops: colorStops.map((stop) => ({ ...stop, offset: 1 - stop.offset })).toReversed() })
  const place = (key: 'centerX' | 'centerY' | 'radius', label: string, max = 100) => (
    <PercentSlider
      {...{ label, max, onCommit }}
      value={gradient[key] ?? 0.5}
      defaultValue={0.5}
      onChange={(share) => write({ [key]: share })}
    />
  )
  return (
    <>
      <GradientStopBar stops={colorStops} onChange={(stops) => write({ colorStops: stops })} onCommit={onCommit} />
      <Box sx={{ display: 'flex', gap: 0.5 }}>
        <SegmentedControl
          label="Gradient form"
          options={forms}
          value={type}
          onChange={(form) => choose({ type: form })}
        />
        <IconToggle name="Reverse the gradient" onClick={reverse}>
          <SwapHoriz />
        </IconToggle>
      </Box>
      {type === 'radial' ? (
        <>
          <Pair>
            {place('centerX', 'Center X')}
            {place('centerY', 'Center Y')}
          </Pair>
          {place('radius', 'Radius', 200)}
        </>
      ) : (
        <AngleKnob value={angle} onChange={(degrees) => write({ angle: degrees })} onChangeCommitted={onCommit} />
      )}
      <Disclosure title="Presets" name="Gradient presets">
        <GradientPresets gradient={gradient} onApply={choose} />
      </Disclosure>
    </>
  )
}
