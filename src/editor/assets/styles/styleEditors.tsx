import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Checkbox from '@mui/material/Checkbox'
import FormControlLabel from '@mui/material/FormControlLabel'
import MenuItem from '@mui/material/MenuItem'
import { useState } from 'react'
import { Disclosure, Hint } from '../../../ui/fields/fieldLayout.tsx'
import TextField from '@mui/material/TextField'
import { simpleEffectsOf, withSimpleEffect, type SimpleEffect } from '../../../layers/styleLook.ts'
import { pickMedia } from '../../properties/pickMedia.ts'
import type { StyleValue } from '../SwatchTilePreview.tsx'

export interface PartProps<Part> {
  value: Part
  onChange: (value: Part) => void
}
const twoColumns = { display: 'grid', gridTemplateColumns: '1fr 1fr', gap: 2, pt: 1 }
const share = { min: 0, max: 1, step: 0.05 }
const withField = <Part extends object>(part: Part, name: string, value: unknown): Part =>
  Object.fromEntries(Object.entries({ ...part, [name]: value }).filter(([, held]) => held !== undefined)) as Part

/** Fields that each write one value of a record. An emptied one takes its value away, unless it has a `usual` one. */
function fieldsOf<Part extends object>({ value: part, onChange }: PartProps<Part>) {
  const held = part as Record<string, string | number | undefined>
  const write = (name: string, value: unknown) => onChange(withField(part, name, value))
  const shrunk = { inputLabel: { shrink: true } }
  return {
    number: (
      label: string,
      name: string,
      { usual, ...htmlInput }: { usual?: number; min?: number; max?: number; step?: number } = {},
    ) => (
      <TextField
        key={name}
        type="number"
        label={label}
        value={held[name] ?? usual ?? ''}
        slotProps={{ ...shrunk, htmlInput }}
        onChange={({ target }) =>
          write(name, target.value === '' && usual === undefined ? undefined : Number(target.value))
        }
      />
    ),
    text: (label: string, name: string, read: (text: string) => unknown = String) => (
      <TextField
        label={label}
        defaultValue={held[name]?.toString() ?? ''}
        slotProps={shrunk}
        onChange={({ target }) => write(name, target.value.trim() ? read(target.value) : undefined)}
      />
    ),
    choice: (label: string, name: string, labels: Record<string, string>, usual = Object.keys(labels)[0]) => (
      <TextField select label={label} value={held[name] ?? usual} onChange={({ target }) => write(name, target.value)}>
        {Object.entries(labels).map(([id, text]) => (
          <MenuItem key={id} value={id}>
            {text}
          </MenuItem>
        ))}
      </TextField>
    ),
    check: (label: string, name: string) => (
      <FormControlLabel
        label={label}
        control={<Checkbox checked={Boolean(held[name])} onChange={(_event, isOn) => write(name, isOn)} />}
      />
    ),
  }
}
type Part<Name extends keyof StyleValue> = PartProps<NonNullable<StyleValue[Name]>>

export function TextStyleFontEditor(props: Part<'font'>) {
  const { number, text, choice } = fieldsOf(props)
  return (
    <Box sx={twoColumns}>
      {text('Family', 'family')}
      {number('Size', 'size')}
      {text('Weight', 'weight', (weight) => (Number.isFinite(Number(weight)) ? Number(weight) : weight))}
      {number('Line height', 'lineHeight', { step: 0.05 })}
      {number('Letter spacing', 'letterSpacing', { step: 0.01 })}
      {choice('Align', 'align', { left: 'Left', center: 'Center', right: 'Right', justify: 'Justify' })}
    </Box>
  )
}

export function StyleStrokeEditor({ variant, ...props }: Part<'stroke'> & { variant: 'shape' | 'vector' }) {
  const { number, text, choice } = fieldsOf(props)
  return (
    <Box sx={twoColumns}>
      {number('Width', 'width', { usual: 0, min: 0 })}
      {number('Opacity', 'opacity', { usual: 1, ...share })}
      {variant === 'shape' ? (
        choice('Position', 'position', { inside: 'Inside', center: 'Center', outside: 'Outside' }, 'center')
      ) : (
        <>
          {text('Dash array (comma-separated)', 'dashArray', (typed) =>
            typed.split(',').map(Number).filter(Number.isFinite),
          )}
          {choice('Line cap', 'lineCap', { butt: 'Butt', round: 'Round', square: 'Square' })}
          {choice('Line join', 'lineJoin', { miter: 'Miter', round: 'Round', bevel: 'Bevel' })}
        </>
      )}
    </Box>
  )
}

const effectSections = {
  shadow: ['Shadow', { offsetX: 'Offset X', offsetY: 'Offset Y', blur: 'Blur', opacity: 'Opacity' }],
  glow: ['Glow', { blur: 'Blur', spread: 'Spread', opacity: 'Opacity' }],
  blur: ['Blur', { radius: 'Radius' }],
} as const
export function StyleEffectsEditor({ value, onChange }: Part<'effects'>) {
  const effects = simpleEffectsOf(value)
  // One that is ticked opens: as it begins, it shows nothing yet.
  const [ticks, setTicks] = useState(0)
  return (Object.keys(effectSections) as SimpleEffect[]).map((key) => {
    const [title, labels] = effectSections[key]
    const write = (effect: Record<string, unknown> | undefined) => onChange(withSimpleEffect(value, key, effect))
    const { number } = fieldsOf({ value: effects[key] ?? {}, onChange: write })
    return (
      <Box key={key} sx={{ display: 'grid', gridTemplateColumns: 'auto 1fr', alignItems: 'start', mb: 1 }}>
        <Checkbox
          size="small"
          sx={{ p: 0.5 }}
          checked={key in effects}
          onChange={(_event, isOn) => {
            write(isOn ? {} : undefined)
            setTicks(ticks + 1)
          }}
          slotProps={{ input: { 'aria-label': title } }}
        />
        <Disclosure key={ticks} title={title} isOpenAtFirst={key in effects}>
          <Box sx={twoColumns}>
            {Object.entries(labels).map(([name, label]) =>
              number(label, name, name === 'opacity' ? { usual: 1, ...share } : { usual: 0 }),
            )}
          </Box>
        </Disclosure>
      </Box>
    )
  })
}

export function StyleMaskEditor(props: Part<'luminanceMask'>) {
  const { number, text, choice } = fieldsOf(props)
  const [pickedCount, setPickedCount] = useState(0)
  const choosePicture = async () => {
    const picked = await pickMedia('image')
    if (!picked?.assetHash) return
    props.onChange({ ...props.value, assetHash: picked.assetHash })
    setPickedCount(pickedCount + 1)
  }
  return (
    <>
      <Hint>
        Pick a media swatch to use as a luminance mask. (Drag from the Media tab onto this editor in a future task, or
        paste an asset hash here.)
      </Hint>
      <Button variant="outlined" onClick={() => void choosePicture()} sx={{ mt: 1 }}>
        Choose picture…
      </Button>
      <Box key={pickedCount} sx={{ ...twoColumns, pt: 2 }}>
        {text('Asset hash', 'assetHash')}
        {number('Opacity', 'opacity', { usual: 1, ...share })}
        {choice('Blend mode', 'blendMode', {
          multiply: 'Multiply',
          screen: 'Screen',
          overlay: 'Overlay',
          'soft-light': 'Soft Light',
          'color-dodge': 'Color Dodge',
        })}
      </Box>
    </>
  )
}

const adjustments = [
  ['Brightness', 'brightness', 0.05],
  ['Contrast', 'contrast', 0.05],
  ['Saturation', 'saturation', 0.05],
  ['Hue rotate', 'hueRotate', 1],
  ['Blur', 'blur', 0.5],
] as const
export const StyleAdjustmentsEditor = (props: Part<'adjustments'>) => (
  <Box sx={twoColumns}>{adjustments.map(([label, name, step]) => fieldsOf(props).number(label, name, { step }))}</Box>
)

export const StyleCornerEditor = (props: PartProps<StyleValue>) => (
  <Box sx={twoColumns}>{fieldsOf(props).number('Corner radius', 'cornerRadius', { usual: 0, min: 0 })}</Box>
)

export function StylePlaybackEditor(props: Part<'playback'>) {
  const { number, check } = fieldsOf(props)
  return (
    <Box sx={twoColumns}>
      {check('Loop', 'loop')}
      {check('Muted', 'muted')}
      {number('Rate', 'rate', { usual: 1, min: 0.1, step: 0.1 })}
    </Box>
  )
}
