import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import TextField from '@mui/material/TextField'
import { useState } from 'react'
import { useProviders, type ItemBinding, type ValueSource } from '../../services/providers/index.ts'
import { ActionField, emptyAction } from '../actions/ActionBindingRow.tsx'
import { BindingPickerPopover } from '../actions/BindingPickerPopover.tsx'
import { NumberField } from '../fields/NumberField.tsx'
import { staticSourceValue } from './boundValues.ts'
import { asPrimitive, type PrimitiveConfig } from './primitives.tsx'
import type { WidgetFieldsProps } from './surface.ts'
import { ColorSwatch } from '../colors/ColorSwatch.tsx'

interface PickProps {
  label: string
  slotShape: string
  value?: ItemBinding | null | undefined
  onChange: (binding: ItemBinding | null) => void
}
function PickBinding({ label, slotShape, value, onChange }: PickProps) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const provider = useProviders().get(value?.providerId ?? '')
  const item = provider?.feedbacks.get(value?.feedbackId ?? '') ?? provider?.variables.get(value?.variableId ?? '')
  return (
    <>
      <Button
        variant="outlined"
        color="inherit"
        aria-haspopup="dialog"
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
      >
        {value ? `${label} ${item?.name ?? value.feedbackId ?? value.variableId}` : `${label}…`}
      </Button>
      <BindingPickerPopover anchorEl={anchor} onClose={() => setAnchor(null)} {...{ slotShape, value, onChange }} />
    </>
  )
}

const tokenOf = ({ providerId, variableId }: ItemBinding) => `{${providerId}:${variableId}}`
function typedOf(source: ValueSource | undefined): string {
  if (source?.type === 'binding') return tokenOf(source.binding)
  return source?.type === 'template' ? source.template : ((staticSourceValue(source) as string | undefined) ?? '')
}
const fixed = (value: unknown): ValueSource => ({ type: 'static', value })
const litColor = '#2e9e4f'
const litWhile = (binding: ItemBinding | null): PrimitiveConfig['feedbackOverrides'] =>
  binding
    ? [
        {
          priority: 0,
          logic: 'all',
          conditions: [{ ...binding, operator: 'equals', value: true }],
          override: { color: litColor },
        },
      ]
    : []

function BoxFields({ config, change }: WidgetFieldsProps) {
  const { layout, style } = asPrimitive(config)
  const restyle = (patch: PrimitiveConfig['style']) => change({ style: { ...style, ...patch } })
  const colors = [
    {
      label: 'Background',
      source: style?.backgroundColor,
      set: (source?: ValueSource) => restyle({ backgroundColor: source }),
    },
    {
      label: 'Border',
      source: style?.border?.color,
      set: (source?: ValueSource) => restyle({ border: { color: source } }),
    },
  ]
  const opacity = {
    label: 'Opacity',
    source: style?.opacity,
    set: (source?: ValueSource) => restyle({ opacity: source }),
  }
  return (
    <Box sx={{ display: 'grid', gridTemplateColumns: '1fr 1fr', gap: 1.5 }}>
      {colors.map(({ label, source, set }) => (
        <Box key={label} sx={{ display: 'flex', alignItems: 'center', gap: 1 }}>
          <ColorSwatch
            label={label}
            color={(staticSourceValue(source) as string | undefined) ?? 'transparent'}
            onChange={(color) => set(fixed(color))}
            onSetNone={() => set()}
          />
          {label}
        </Box>
      ))}
      <NumberField
        label="Opacity"
        min={0}
        max={100}
        decimals={0}
        endAdornment="%"
        value={Number(staticSourceValue(opacity.source) ?? 1) * 100}
        onChange={(percent) => opacity.set(fixed(percent / 100))}
      />
      <NumberField
        label="Padding"
        min={0}
        max={100}
        decimals={0}
        value={layout?.padding ?? 0}
        onChange={(padding) => change({ layout: { ...layout, padding } })}
      />
      <Box sx={{ gridColumn: '1 / -1', display: 'grid', gap: 1 }}>
        {[...colors, opacity].map(({ label, source, set }) => (
          <PickBinding
            key={label}
            label={`${label} follows`}
            slotShape={label === 'Opacity' ? 'number' : 'color'}
            value={source?.type === 'binding' ? source.binding : null}
            onChange={(binding) => set(binding ? { type: 'binding', binding } : undefined)}
          />
        ))}
      </Box>
    </Box>
  )
}

export default function PrimitiveFields({ config, change }: WidgetFieldsProps) {
  const { primitiveType, properties = {}, visible, feedbackOverrides } = asPrimitive(config)
  const set = (patch: PrimitiveConfig['properties']) => change({ properties: { ...properties, ...patch } })
  const typed = typedOf(properties.text)
  const type = (template: string) => set({ text: { type: 'template', template } })
  const action = { ...emptyAction, ...(properties.action?.type === 'binding' && properties.action.binding) }
  // The words that a new widget starts with make way.
  const insert = (binding: ItemBinding | null) =>
    binding && type((properties.text?.type === 'static' ? '' : typed) + tokenOf(binding))
  return (
    <>
      <TextField multiline label="Text" value={typed} onChange={({ target }) => type(target.value)} />
      <PickBinding label="Insert a live value" slotShape="text" onChange={insert} />
      {primitiveType === 'button' && (
        <ActionField action={action} onChange={(binding) => set({ action: { type: 'binding', binding } })} />
      )}
      <NumberField
        label="Size"
        min={8}
        max={400}
        decimals={0}
        value={Number(staticSourceValue(properties.fontSize)) || 16}
        onChange={(size) => set({ fontSize: fixed(size) })}
      />
      <TextField
        type="color"
        label="Colour"
        value={staticSourceValue(properties.color) ?? '#ffffff'}
        onChange={({ target }) => set({ color: fixed(target.value) })}
        sx={{ '& input': { height: 32, cursor: 'pointer' } }}
      />
      <BoxFields config={config} change={change} />
      <Box sx={{ display: 'grid', gap: 1 }}>
        <PickBinding
          label="Colour follows"
          slotShape="color"
          value={properties.color?.type === 'binding' ? properties.color.binding : null}
          onChange={(binding) =>
            set({
              color: binding ? { type: 'binding', binding } : fixed(primitiveType === 'button' ? '#333333' : '#ffffff'),
            })
          }
        />
        <PickBinding
          label="Green while"
          slotShape="boolean"
          value={feedbackOverrides?.[0]?.conditions[0]}
          onChange={(binding) => change({ feedbackOverrides: litWhile(binding) })}
        />
        <PickBinding
          label="Shown only while"
          slotShape="boolean"
          value={typeof visible === 'object' ? visible : null}
          onChange={(binding) => change({ visible: binding })}
        />
      </Box>
    </>
  )
}
