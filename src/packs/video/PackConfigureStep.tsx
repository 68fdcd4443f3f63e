import ExpandLess from '@mui/icons-material/ExpandLess'
import ExpandMore from '@mui/icons-material/ExpandMore'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import TextField from '@mui/material/TextField'
import { useState } from 'react'
import type { EncodingSettings } from '../../services/packs/video/encodeVideoPack.ts'
import { changePack } from './publisherActions.ts'
import { usePublisher } from './publisherState.ts'

interface Setting {
  name: keyof EncodingSettings
  label: string
  /** Stored behind the number. */
  unit?: string
  least: number
}
const settings: Setting[] = [
  { name: 'hdMaxBitrate', label: 'HD Max Bitrate (Mbps)', unit: 'M', least: 1 },
  { name: 'fourKMaxBitrate', label: '4K Max Bitrate (Mbps)', unit: 'M', least: 1 },
  { name: 'previewMaxBitrate', label: 'Preview Max Bitrate (kbps)', unit: 'k', least: 50 },
  { name: 'previewDuration', label: 'Preview Duration (s)', least: 1 },
  { name: 'thumbnailOffset', label: 'Thumbnail Offset (s)', least: 0 },
  { name: 'outputFps', label: 'Output FPS', least: 1 },
]

/** What is no usable number is never stored, and gives way to the last one when the field is left. */
function SettingField({ name, label, unit, least }: Setting) {
  const encodingSettings = usePublisher((state) => state.encodingSettings)
  const [typed, setTyped] = useState<string | null>(null)
  const type = (text: string) => {
    setTyped(text)
    const value = unit === 'k' ? Math.round(parseFloat(text)) : parseFloat(text)
    if (value >= least)
      changePack({ encodingSettings: { ...encodingSettings, [name]: unit ? `${value}${unit}` : value } })
  }
  return (
    <TextField
      type="number"
      label={label}
      value={typed ?? parseFloat(String(encodingSettings[name]))}
      onChange={(event) => type(event.target.value)}
      onBlur={() => setTyped(null)}
      slotProps={{ htmlInput: { min: least, step: 'any' } }}
    />
  )
}

export function PackConfigureStep() {
  const { packName, description } = usePublisher()
  const [isAdvanced, setAdvanced] = useState(false)
  const hasName = packName.trim() !== ''
  return (
    <>
      <TextField
        autoFocus
        required
        label="Pack Name"
        value={packName}
        error={!hasName}
        helperText={!hasName && 'Pack name is required'}
        onChange={(event) => changePack({ packName: event.target.value })}
      />
      <TextField
        multiline
        rows={3}
        label="Description"
        value={description}
        onChange={(event) => usePublisher.setState({ description: event.target.value })}
      />
      <Button
        color="inherit"
        aria-expanded={isAdvanced}
        startIcon={isAdvanced ? <ExpandLess /> : <ExpandMore />}
        onClick={() => setAdvanced(!isAdvanced)}
        sx={{ justifySelf: 'start' }}
      >
        Advanced Encoding Settings
      </Button>
      {isAdvanced && (
        <Box sx={{ display: 'grid', gridTemplateColumns: 'repeat(3, 1fr)', gap: 2 }}>
          {settings.map((setting) => (
            <SettingField key={setting.name} {...setting} />
          ))}
        </Box>
      )}
    </>
  )
}
