import Box from '@mui/material/Box'
import ListItemText from '@mui/material/ListItemText'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import { useState } from 'react'
import type { Size } from '../layers/mask.ts'
import { CANVAS_FORMAT_PRESETS, DEFAULT_CANVAS_SIZE } from '../model/canvasFormats.ts'
import { DialogFrame } from '../ui/dialogs/DialogFrame.tsx'
import { SubmitButtons } from '../ui/dialogs/buttons.tsx'

export interface CreateThemeRequest {
  name: string
  size: Size
  role: string
}
const keyOf = ({ width, height }: Size) => `${width}x${height}`
const custom = 'custom'
const sizes = CANVAS_FORMAT_PRESETS.filter(({ intent }) => intent !== 'print').filter(
  (format, at, all) => all.findIndex((other) => keyOf(other) === keyOf(format)) === at,
)
const starts = [
  { role: 'generic', label: 'General', hint: 'A heading and a text' },
  { role: 'title', label: 'Title', hint: 'A large title and a subtitle' },
  { role: 'lyrics', label: 'Lyrics', hint: 'The words of a song' },
  { role: 'scripture', label: 'Scripture', hint: 'A passage and its reference' },
  { role: 'key_point', label: 'Key point', hint: 'One sentence to remember' },
  { role: 'event', label: 'Event', hint: 'What, when and where' },
]
const positive = (text: string) => Math.max(0, Math.round(Number(text) || 0))

function Sizes({ size, setSize, disabled }: { size: Size; setSize: (size: Size) => void; disabled: boolean }) {
  const [isCustom, setCustom] = useState(false)
  const choose = (key: string) => {
    setCustom(key === custom)
    const format = sizes.find((one) => keyOf(one) === key)
    if (format) setSize({ width: format.width, height: format.height })
  }
  const side = (label: string, name: keyof Size) => (
    <TextField
      fullWidth
      type="number"
      label={label}
      disabled={disabled}
      defaultValue={size[name]}
      onChange={(event) => setSize({ ...size, [name]: positive(event.target.value) })}
      slotProps={{ htmlInput: { min: 1 } }}
    />
  )
  return (
    <>
      <TextField
        select
        label="Canvas size"
        disabled={disabled}
        value={isCustom ? custom : keyOf(size)}
        onChange={(event) => choose(event.target.value)}
      >
        {sizes.map((format) => (
          <MenuItem key={format.id} value={keyOf(format)}>
            {`${format.label} — ${format.width} × ${format.height}`}
          </MenuItem>
        ))}
        <MenuItem value={custom}>Custom…</MenuItem>
      </TextField>
      {isCustom && (
        <Box sx={{ display: 'flex', gap: 2 }}>
          {side('Width', 'width')}
          {side('Height', 'height')}
        </Box>
      )}
    </>
  )
}

interface Props {
  onClose: () => void
  /** Rejects when the theme could not be made; the dialog then stays. */
  onSubmit: (request: CreateThemeRequest) => Promise<void>
}
export function CreateThemeDialog({ onClose, onSubmit }: Props) {
  const [name, setName] = useState('')
  const [size, setSize] = useState<Size>({ ...DEFAULT_CANVAS_SIZE })
  const [role, setRole] = useState('generic')
  const [isBusy, setBusy] = useState(false)
  const isReady = name.trim() !== '' && size.width > 0 && size.height > 0 && !isBusy
  const submit = async () => {
    if (!isReady) return
    setBusy(true)
    try {
      await onSubmit({ name: name.trim(), size, role })
      onClose()
    } catch {
      setBusy(false)
    }
  }
  return (
    <DialogFrame
      title="New Theme"
      isBusy={isBusy}
      onClose={onClose}
      onSubmit={submit}
      contentSx={{ display: 'grid', gap: 2 }}
      actions={
        <SubmitButtons onCancel={onClose} isBusy={isBusy} disabled={!isReady}>
          {isBusy ? 'Creating…' : 'Create Theme'}
        </SubmitButtons>
      }
    >
      <TextField
        autoFocus
        label="Theme name"
        value={name}
        disabled={isBusy}
        onChange={(event) => setName(event.target.value)}
        slotProps={{ htmlInput: { maxLength: 100 }, inputLabel: { shrink: true } }}
        sx={{ mt: 1 }}
      />
      <Sizes size={size} setSize={setSize} disabled={isBusy} />
      <TextField
        select
        label="Starting template"
        value={role}
        disabled={isBusy}
        onChange={(event) => setRole(event.target.value)}
        helperText="Seeds a first slide with pre-set layer roles. You can add more later."
        slotProps={{ select: { renderValue: (value) => starts.find((start) => start.role === value)!.label } }}
      >
        {starts.map((start) => (
          <MenuItem key={start.role} value={start.role}>
            <ListItemText primary={start.label} secondary={start.hint} />
          </MenuItem>
        ))}
      </TextField>
    </DialogFrame>
  )
}
