import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Paper from '@mui/material/Paper'
import Slider from '@mui/material/Slider'
import TextField from '@mui/material/TextField'
import Tooltip from '@mui/material/Tooltip'
import Typography from '@mui/material/Typography'
import { useState, type ReactNode } from 'react'
import { copyTextToClipboard } from '../../services/app/copyText.ts'
import { toastService } from '../../services/app/toastService.ts'
import {
  applyColor,
  applyRadius,
  applySavedTokens,
  colorGroups,
  defaultTokens,
  exportTokens,
  radiusTokens,
  readTokens,
  resetTokens,
  saveTokens,
  type ColorToken,
  type TokenValues,
} from '../../ui/theme/tokenOverrides.ts'
import { Intro } from './parts.tsx'

const Group = ({ label, children }: { label: string; children: ReactNode }) => (
  <Box component="section" aria-label={label} sx={{ mb: 2.5 }}>
    <Typography variant="subtitle1" component="h4" sx={{ mb: 1 }}>
      {label}
    </Typography>
    {children}
  </Box>
)

interface ColorFieldProps {
  token: ColorToken
  value: string
  onChange: (value: string) => void
}
/** The picker knows only full colours; the text beside it takes every way to write one. */
const ColorField = ({ token: { label }, value, onChange }: ColorFieldProps) => (
  <Box sx={{ display: 'flex', alignItems: 'center', gap: 1 }}>
    <Box
      component="input"
      type="color"
      aria-label={`${label}: pick a colour`}
      value={/^#[\da-f]{6}$/i.test(value) ? value : '#000000'}
      onChange={(event) => onChange(event.target.value)}
      sx={{
        flexShrink: 0,
        width: 32,
        height: 32,
        p: 0,
        bgcolor: 'transparent',
        border: '1px solid var(--border-strong)',
        borderRadius: 'var(--radius-sm)',
        '&::-webkit-color-swatch-wrapper': { p: 0 },
        '&::-webkit-color-swatch': { border: 0, borderRadius: 'var(--radius-xs)' },
      }}
    />
    <TextField
      fullWidth
      label={label}
      value={value}
      onChange={(event) => onChange(event.target.value)}
      slotProps={{ inputLabel: { shrink: true } }}
    />
  </Box>
)

const Preview = () => (
  <Group label="Preview">
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 1.5 }}>
      <Button variant="contained">Primary</Button>
      <Button variant="outlined">Outlined</Button>
      <Button>Text</Button>
      <Paper variant="outlined" sx={{ px: 2, py: 1 }}>
        Panel
      </Paper>
    </Box>
  </Group>
)

async function copyTokens(values: TokenValues): Promise<void> {
  if (await copyTextToClipboard(exportTokens(values))) toastService.success('The values are on the clipboard.')
  else toastService.error('The clipboard could not be written.')
}

export function ThemeTokenEditor() {
  const [values, setValues] = useState(() => {
    applySavedTokens()
    return readTokens()
  })
  const setColor = (variable: string, value: string) => {
    applyColor(variable, value)
    setValues((known) => ({ ...known, colors: { ...known.colors, [variable]: value } }))
  }
  const setRadius = (variable: string, pixels: number) => {
    applyRadius(variable, pixels)
    setValues((known) => ({ ...known, radii: { ...known.radii, [variable]: pixels } }))
  }
  const reset = () => {
    resetTokens()
    setValues(defaultTokens())
  }
  const save = () => {
    if (saveTokens(values)) toastService.success('These colours stay.')
    else toastService.error('The colours could not be saved.')
  }
  return (
    <>
      <Intro>
        Edit tokens below to see changes live. Use Export to copy values to clipboard, or Save to persist across page
        reloads.
      </Intro>
      {colorGroups.map(({ label, tokens }) => (
        <Group key={label} label={label}>
          <Box sx={{ display: 'grid', gridTemplateColumns: 'repeat(auto-fill, minmax(200px, 1fr))', gap: 2 }}>
            {tokens.map((token) => (
              <ColorField
                key={token.variable}
                token={token}
                value={values.colors[token.variable]!}
                onChange={(value) => setColor(token.variable, value)}
              />
            ))}
          </Box>
        </Group>
      ))}
      <Group label="Border Radius">
        {radiusTokens.map(({ variable, label }) => (
          <Box key={variable} sx={{ display: 'flex', alignItems: 'center', gap: 2, height: 32 }}>
            <Box sx={{ width: 90 }}>{label}</Box>
            <Slider
              size="small"
              min={0}
              max={24}
              step={1}
              aria-label={label}
              value={values.radii[variable]!}
              onChange={(_event, pixels) => setRadius(variable, pixels as number)}
              sx={{ maxWidth: 260 }}
            />
            <Box sx={{ width: 40 }}>{values.radii[variable]}px</Box>
          </Box>
        ))}
      </Group>
      <Preview />
      <Box sx={{ display: 'flex', gap: 1 }}>
        <Tooltip title="Reset all tokens to defaults">
          <Button color="inherit" onClick={reset}>
            Reset
          </Button>
        </Tooltip>
        <Tooltip title="Save to browser (survives reload)">
          <Button variant="contained" onClick={save}>
            Save
          </Button>
        </Tooltip>
        <Tooltip title="Copy token values as JSON to clipboard">
          <Button variant="outlined" onClick={() => void copyTokens(values)}>
            Export to Clipboard
          </Button>
        </Tooltip>
      </Box>
    </>
  )
}
