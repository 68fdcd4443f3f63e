import { useState, type ReactNode } from 'react'
import type { GradientFill } from '../../fills/fill.ts'
import type { Swatch } from '../../fills/swatchRef.ts'
import { literalOfSwatch } from '../../layers/swatches/literalValues.ts'
import { fillGradientToGradientValue, gradientValueToFillGradient } from '../../layers/swatches/propagateSwatch.ts'
import { normalizeHexColor } from '../../model/layerLists.ts'
import { FontPicker } from '../../services/fonts/FontPicker.tsx'
import { ColorPickerPanel } from '../../ui/colors/ColorPickerPanel.tsx'
import { GradientPicker } from '../../ui/colors/GradientPicker.tsx'
import { SubmitButtons } from '../../ui/dialogs/buttons.tsx'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { Section } from '../../ui/dialogs/Section.tsx'
import TextField from '@mui/material/TextField'

export interface EditProps<Preview = never> {
  open: boolean
  swatch: Swatch
  onCancel: () => void
  onSave: (swatch: Swatch) => void
  onPreview?: (value: Preview) => void
}
interface FrameProps extends Omit<EditProps, 'onPreview'> {
  title: string
  widthPx: number
  /** Undefined while it is none yet. */
  value: unknown
  /** For a swatch whose name was emptied. */
  unnamed?: string
  children: ReactNode
}

function EditFrame({ open, title, widthPx, swatch, value, unnamed, onCancel, onSave, children }: FrameProps) {
  // A name that only repeats the value goes on repeating it.
  const [name, setName] = useState(swatch.name === literalOfSwatch(swatch)?.name && unnamed ? '' : swatch.name)
  const save = () =>
    value !== undefined &&
    onSave({ ...swatch, name: name.trim() || unnamed || swatch.name, value, lastModified: Date.now() })
  return (
    <DialogFrame
      {...{ open, title }}
      onClose={onCancel}
      onSubmit={save}
      paperSx={{ maxWidth: `min(${widthPx}px, 92vw)` }}
      // The slide shows the change meanwhile.
      sx={{
        '& .MuiBackdrop-root': { bgcolor: 'transparent', backdropFilter: 'none' },
        '& .MuiDialog-container': { justifyContent: 'end' },
      }}
      contentSx={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', gap: 2 }}
      actions={
        <SubmitButtons onCancel={onCancel} disabled={value === undefined}>
          Apply
        </SubmitButtons>
      }
    >
      {children}
      <TextField
        label="Name"
        value={name}
        placeholder={unnamed ?? ''}
        onChange={({ target }) => setName(target.value)}
        slotProps={{ inputLabel: { shrink: true } }}
      />
    </DialogFrame>
  )
}

export function EditColorDialog({ onPreview, ...props }: EditProps<string>) {
  const [color, setColor] = useState(typeof props.swatch.value === 'string' ? props.swatch.value : '#ffffff')
  const change = (hex: string) => {
    setColor(hex)
    onPreview?.(hex)
  }
  // The picker's own hex field tells only of whole colours.
  return (
    <EditFrame {...props} title="Edit Color" widthPx={320} value={normalizeHexColor(color)} unnamed={color}>
      <ColorPickerPanel color={color} offersSwatches={false} onChange={change} />
    </EditFrame>
  )
}

export function EditFontDialog({ onPreview, ...props }: EditProps<string>) {
  const [family, setFamily] = useState((props.swatch.value as { family?: string } | null)?.family ?? '')
  const pick = (picked: string) => {
    setFamily(picked.trim())
    if (picked.trim()) onPreview?.(picked.trim())
  }
  return (
    <EditFrame {...props} title="Edit Font" widthPx={360} value={family ? { family } : undefined} unnamed={family}>
      <Section title="Family">
        <FontPicker value={family} onChange={pick} />
      </Section>
    </EditFrame>
  )
}

export function EditGradientDialog({ onPreview, ...props }: EditProps<GradientFill>) {
  const [gradient, setGradient] = useState(() => gradientValueToFillGradient(props.swatch.value))
  const change = (next: GradientFill) => {
    setGradient(next)
    onPreview?.(fillGradientToGradientValue(next))
  }
  return (
    <EditFrame {...props} title="Edit Gradient" widthPx={360} value={fillGradientToGradientValue(gradient)}>
      <GradientPicker value={gradient} onChange={change} onCommit={() => {}} />
    </EditFrame>
  )
}
