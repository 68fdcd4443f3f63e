import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import FormControlLabel from '@mui/material/FormControlLabel'
import NativeSelect from '@mui/material/NativeSelect'
import OutlinedInput from '@mui/material/OutlinedInput'
import Switch from '@mui/material/Switch'
import Typography from '@mui/material/Typography'
import { useState, type ReactNode } from 'react'
import type { ColorToken } from '../../content/layouts/style.ts'
import { CommitTextField } from '../../ui/fields/CommitTextField.tsx'
import { Section } from '../../ui/dialogs/Section.tsx'
import { findTransitionPreset, transitionPresetTable } from '../../motion/transitionPresets.ts'
import { pickFiles } from '../../services/app/pickFiles.ts'
import { toastService } from '../../services/app/toastService.ts'
import { CURATED_FONTS } from '../../services/fonts/curatedFonts.ts'
import { normalizeHexColor } from '../../model/layerLists.ts'
import { extractLogoColors } from '../../services/brands/logoColors.ts'
import type { ThemeLook } from '../../services/themes/themeStyle.ts'
import { palettesFor } from './palettes.ts'

interface RowProps {
  label: string
  value: string
  onChange: (value: string) => void
}
const Row = ({ label, children }: { label: string; children: ReactNode }) => (
  <Box sx={{ display: 'grid', gridTemplateColumns: '84px 1fr', alignItems: 'center', gap: 1 }}>
    <Typography>{label}</Typography>
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, minWidth: 0, '& > label': { flex: 1 } }}>{children}</Box>
  </Box>
)

const ColorRow = ({ label, value, onChange }: RowProps) => (
  <Row label={label}>
    <Box
      component="input"
      type="color"
      aria-label={`${label} color`}
      value={normalizeHexColor(value) ?? '#000000'}
      onChange={({ target }) => onChange(target.value)}
      sx={{ width: 32, height: 28, p: 0, border: 0, bgcolor: 'transparent', flexShrink: 0, cursor: 'pointer' }}
    />
    <CommitTextField commitOnValidHex showsLabel={false} placeholder="#1A2B3C" {...{ label, value, onChange }} />
  </Row>
)

const ChoiceRow = ({ label, value, onChange, choices }: RowProps & { choices: [value: string, label: string][] }) => (
  <Row label={label}>
    <NativeSelect
      fullWidth
      input={<OutlinedInput size="small" />}
      value={value}
      onChange={({ target }) => onChange(target.value)}
      inputProps={{ 'aria-label': label }}
    >
      {choices.map(([choice, text]) => (
        <option key={choice} value={choice}>
          {text}
        </option>
      ))}
    </NativeSelect>
  </Row>
)

function SmartPalette({ accent, apply }: { accent: string; apply: (colors: Record<ColorToken, string>) => void }) {
  const [seed, setSeed] = useState(normalizeHexColor(accent) ?? '#3b82f6')
  const takeFromImage = async () => {
    const [picture] = await pickFiles('image/*')
    const color = picture && (await extractLogoColors(picture, 1).catch(() => []))[0]
    if (color) setSeed(color)
    else if (picture) toastService.info('No color was found in that picture.')
  }
  return (
    <Section title="Smart palette">
      <ColorRow label="Seed" value={seed} onChange={setSeed} />
      <Box sx={{ display: 'flex', gap: 0.75 }}>
        {palettesFor(seed).map(({ label, ...colors }) => (
          <ButtonBase
            key={label}
            focusRipple
            title={label}
            aria-label={`Apply ${label} palette`}
            onClick={() => apply(colors)}
            sx={{
              flex: 1,
              height: 36,
              bgcolor: colors.background,
              color: colors.text,
              borderRadius: 1,
              fontWeight: 700,
            }}
          >
            <span style={{ borderBottom: `3px solid ${colors.accent}` }}>Aa</span>
          </ButtonBase>
        ))}
        <Button size="small" aria-label="Extract palette from image" onClick={takeFromImage}>
          From image
        </Button>
      </Box>
    </Section>
  )
}

const colorLabels = [
  ['background', 'Background'],
  ['text', 'Text'],
  ['accent', 'Accent'],
] as const
const fontLabels = [
  ['fontTitle', 'Title'],
  ['fontSubtitle', 'Subtitle'],
  ['fontBody', 'Body'],
] as const
const fontChoices = (chosen: string) =>
  [...new Set([...CURATED_FONTS.map(({ family }) => family), chosen])].map((one): [string, string] => [one, one])

interface Props {
  look: ThemeLook
  onChange: (look: ThemeLook) => void
}
function MotionAndText({ look, onChange }: Props) {
  const { transition, defaultAlign = 'center', lyricsUppercase = false } = look.brand
  const change = (changes: ThemeLook['brand']) => onChange({ ...look, brand: { ...look.brand, ...changes } })
  return (
    <Section title="Motion & Text">
      <ChoiceRow
        label="Transition"
        value={findTransitionPreset(transition?.type ?? 'cut').name}
        choices={Array.from(transitionPresetTable.values(), ({ name, label }) => [name, label])}
        onChange={(type) => change({ transition: { ...transition, type } })}
      />
      <ChoiceRow
        label="Alignment"
        value={defaultAlign}
        choices={['Left', 'Center', 'Right'].map((label) => [label.toLowerCase(), label])}
        onChange={(align) => change({ defaultAlign: align })}
      />
      <FormControlLabel
        label="Uppercase lyrics"
        sx={{ m: 0, gap: 1 }}
        control={<Switch checked={lyricsUppercase} onChange={(_event, isOn) => change({ lyricsUppercase: isOn })} />}
      />
    </Section>
  )
}

/** Colours and fonts are offered only where the templates follow the theme's swatches. */
export function ThemeStyleKnobs({ look, onChange, isLinked }: Props & { isLinked: boolean }) {
  const { style } = look
  const change = (changes: Partial<typeof style>) => onChange({ ...look, style: { ...style, ...changes } })
  const rowOf = (token: keyof typeof style, label: string) => ({
    label,
    value: style[token],
    onChange: (value: string) => change({ [token]: value }),
  })
  return (
    <Box sx={{ display: 'grid', gap: 2, alignContent: 'start' }}>
      {isLinked ? (
        <>
          <SmartPalette accent={style.accent} apply={change} />
          <Section title="Colors">
            {colorLabels.map(([token, label]) => (
              <ColorRow key={token} {...rowOf(token, label)} />
            ))}
          </Section>
          <Section title="Fonts">
            {fontLabels.map(([token, label]) => (
              <ChoiceRow key={token} {...rowOf(token, label)} choices={fontChoices(style[token])} />
            ))}
          </Section>
        </>
      ) : (
        <Typography color="text.secondary">
          The templates of this theme have colors and fonts of their own. Change those in the designer.
        </Typography>
      )}
      <MotionAndText look={look} onChange={onChange} />
    </Box>
  )
}
