import Button from '@mui/material/Button'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import TextField from '@mui/material/TextField'
import { useState, type SubmitEvent } from 'react'
import type { CanvasFormat } from '../../../services/projectFolder/model/canvasFormats.ts'
import { formatForCanvasSize } from '../../../services/projectFolder/model/formatOfSize.ts'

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
  const submit = (event: SubmitEvent) => {
    event.preventDefault()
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
    <Dialog open onClose={onClose} maxWidth="xs" fullWidth aria-labelledby="custom-format-title">
      <form onSubmit={submit}>
        <DialogTitle id="custom-format-title">Add a format of another size</DialogTitle>
        <DialogContent sx={{ display: 'grid', gridTemplateColumns: '1fr 1fr', gap: 2, '&&': { pt: 1 } }}>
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
        </DialogContent>
        <DialogActions>
          <Button color="inherit" onClick={onClose}>
            Cancel
          </Button>
          <Button type="submit" variant="contained" disabled={!width || !height}>
            Add
          </Button>
        </DialogActions>
      </form>
    </Dialog>
  )
}
