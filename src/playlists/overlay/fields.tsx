import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import TextField, { type TextFieldProps } from '@mui/material/TextField'
import Tooltip from '@mui/material/Tooltip'
import Typography from '@mui/material/Typography'
import { useEffect, useEffectEvent, useState, type KeyboardEvent } from 'react'
import { lengthFromFields } from '../../services/playlists/times.ts'

type SavedFieldProps = Omit<TextFieldProps, 'value' | 'onChange'> & { value: string; onSave: (text: string) => unknown }

/** Saves when it is left, also by going away: a note that was being typed is not lost with its panel. */
export function SavedField({ value, onSave, ...look }: SavedFieldProps) {
  const [typed, setTyped] = useState<string | null>(null)
  const [saving, setSaving] = useState<string | null>(null)
  const save = async () => {
    if (typed === null) return
    setTyped(null)
    // Until the file has it, the old text would come back for a moment.
    setSaving(typed)
    const isSaved = typed === value || (await onSave(typed))
    setSaving(null)
    // What could not be saved stays, to be tried again; unless the person has typed on.
    if (isSaved === false) setTyped((newer) => newer ?? typed)
  }
  const saveAtEnd = useEffectEvent(() => void save())
  useEffect(() => () => saveAtEnd(), [])
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === 'Enter' && !look.multiline) void save()
    if (event.key !== 'Escape' || typed === null) return
    event.stopPropagation()
    setTyped(null)
  }
  return (
    <TextField
      {...look}
      value={typed ?? saving ?? value}
      onChange={({ target }) => setTyped(target.value)}
      onBlur={() => void save()}
      onKeyDown={onKeyDown}
    />
  )
}

export const Caption = ({ children }: { children: string }) => (
  <Typography variant="caption" component="div" color="textSecondary">
    {children}
  </Typography>
)

const fieldsOf = (seconds = 0) => [String(Math.floor(seconds / 60)), String(seconds % 60).padStart(2, '0')] as const
interface LengthEditorProps {
  seconds?: number
  /** The other field's half is that of the length at the time of saving: it may have been typed just before. */
  onChange: (change: (seconds?: number) => number | undefined) => unknown
}
export function LengthEditor({ seconds, onChange }: LengthEditorProps) {
  const [minutes, rest] = fieldsOf(seconds)
  const part = (label: string, value: string, read: (text: string, saved: readonly [string, string]) => number) => (
    <SavedField
      label={label}
      value={value}
      onSave={(text) => onChange((saved) => read(text, fieldsOf(saved)) || undefined)}
      onFocus={({ target }) => target.select()}
      slotProps={{ htmlInput: { inputMode: 'numeric' } }}
      sx={{ width: 76 }}
    />
  )
  return (
    <Box role="group" aria-label="Length">
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, mb: 0.5 }}>
        <Typography sx={{ flex: 1 }}>Length</Typography>
        {part('min', minutes, (text, [, saved]) => lengthFromFields(text, saved))}
        {part('sec', rest, (text, [saved]) => lengthFromFields(saved, text))}
      </Box>
      <Caption>Drives the Order view times; syncs to PCO for linked items.</Caption>
    </Box>
  )
}

const rowColors = [
  { name: 'Gray', value: '#6b7280' },
  { name: 'Red', value: '#e5534b' },
  { name: 'Orange', value: '#f08c3a' },
  { name: 'Yellow', value: '#e3c341' },
  { name: 'Green', value: '#3fb68b' },
  { name: 'Blue', value: '#4a9eff' },
  { name: 'Purple', value: '#b388ff' },
  { name: 'Pink', value: '#f06ba8' },
]
export function ColorSwatches({ color, onChange }: { color?: string; onChange: (color: string) => unknown }) {
  const chosen = color?.toLowerCase() ?? rowColors[0]!.value
  return (
    <Box role="group" aria-label="Color" sx={{ display: 'flex', alignItems: 'center', gap: 1 }}>
      <Typography sx={{ flex: 1 }}>Color</Typography>
      {rowColors.map(({ name, value }) => (
        <Tooltip key={value} title={name} disableInteractive>
          <ButtonBase
            aria-pressed={value === chosen}
            onClick={() => void onChange(value)}
            sx={{
              width: 20,
              height: 20,
              borderRadius: '50%',
              bgcolor: value,
              outline: value === chosen ? '2px solid var(--text-primary)' : 'none',
              outlineOffset: 1,
              '&:focus-visible': { outline: '2px dashed var(--text-primary)' },
            }}
          />
        </Tooltip>
      ))}
    </Box>
  )
}
