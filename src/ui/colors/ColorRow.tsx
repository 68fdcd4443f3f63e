import Box from '@mui/material/Box'
import { CommitTextField } from '../fields/CommitTextField.tsx'
import { ColorSwatch, type ColorSwatchProps } from './ColorSwatch.tsx'
import { EyedropperButton } from './EyedropperButton.tsx'
import { toHexColor } from './toHexColor.ts'
import { useBoundColor } from './useBoundColor.ts'

/** A colour as a square and as digits. One that is typed or taken from the screen follows no swatch any more. */
export function ColorRow({ hasEyedropper = false, ...swatch }: ColorSwatchProps & { hasEyedropper?: boolean }) {
  const { label, onChange, onChangeComplete } = swatch
  const color = useBoundColor(swatch.color, swatch.colorRef)
  const pick = (picked: string) => {
    onChange(picked)
    onChangeComplete?.()
  }
  return (
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 0.75, '& > label': { flex: 1 } }}>
      <ColorSwatch sizePx={28} {...swatch} />
      <CommitTextField
        label={label}
        commitOnValidHex
        isRightAligned
        placeholder="None"
        value={color === 'transparent' ? '' : toHexColor(color).toLowerCase()}
        onChange={(typed) => onChange(typed)}
        onCommit={onChangeComplete}
      />
      {hasEyedropper && <EyedropperButton onColorPick={pick} />}
    </Box>
  )
}
