import TextField from '@mui/material/TextField'
import { useState } from 'react'
import type { CanvasFormat } from '../../../model/canvasFormats.ts'
import { formatForCanvasSize } from '../../../model/formatOfSize.ts'
import { DialogFrame } from '../../../ui/dialogs/DialogFrame.tsx'
import { SubmitButtons } from '../../../ui/dialogs/buttons.tsx'

/** Beyond it a graphics card draws no slide. */
const sizeLimits = { least: 16, most: 8192 }
const readSize = (text: string): number | null => {
  const value = Number(text)
  return Number.isInteger(value) && value >= sizeLimits.least && value <= sizeLimits.most ? value : null
}

interface CustomFormatDialogProps {
  onClose: () => void
  onPick: (format: CanvasFormat) => void
}
/** For a screen that no ready format fits, such as a wall of panels. */
export function CustomFormatDialog({ onClose, onPick }: CustomFormatDialogProps) {
  const [name, setName] = useState('')
  const [texts, setTexts] = useState({ width: '1920', height: '1080' })
  const [width, height] = [readSize(texts.width), readSize(texts.height)]
  const submit = () => {
    if (!width || !height) return
    const format = formatForCanvasSize({ width, height })
    const label = name.trim()
    onPick(format.isCustom && label ? { ...format, label, shortLabel: label } : format)
  }
  const field = (side: 'width' | 'height', label: string) => (
    <TextField
      label={label}
      value={texts[side]}
      error={readSize(texts[side]) === null}
      helperText={`${sizeLimits.least} to ${sizeLimits.most} pixels`}
      slotProps={{ htmlInput: { inputMode: 'numeric' } }}
      onChange={({ target }) => setTexts({ ...texts, [side]: target.value.trim() })}
    />
  )
  return (
    <DialogFrame
      title="Add a format of another size"
      onClose={onClose}
      onSubmit={submit}
      contentSx={{ display: 'grid', gridTemplateColumns: '1fr 1fr', gap: 2 }}
      actions={
        <SubmitButtons onCancel={onClose} disabled={!width || !height}>
          Add
        </SubmitButtons>
      }
    >
      <TextField
        autoFocus
        label="Name"
        placeholder="LED wall"
        value={name}
        slotProps={{ htmlInput: { maxLength: 40 }, inputLabel: { shrink: true } }}
        onChange={({ target }) => setName(target.value)}
        sx={{ gridColumn: '1 / -1' }}
      />
      {field('width', 'Width')}
      {field('height', 'Height')}
    </DialogFrame>
  )
}
