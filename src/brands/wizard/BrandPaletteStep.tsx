import LockOpenOutlined from '@mui/icons-material/LockOpenOutlined'
import LockOutlined from '@mui/icons-material/LockOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import IconButton from '@mui/material/IconButton'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import type { GradientFill } from '../../fills/fill.ts'
import { colorSlots, gradientSlots, type ColorSlot } from '../../services/brands/brandKit.ts'
import type { BrandKitDraft } from '../../services/brands/brandKitDraft.ts'
import { extractLogoColors } from '../../services/brands/logoColors.ts'
import {
  suggestBrandPalette,
  withLogoColors,
  type Harmony,
  type SuggestedPalette,
} from '../../services/brands/suggestPalette.ts'
import { Section } from '../../ui/dialogs/Section.tsx'
import { SegmentedControl, segmentsOf } from '../../ui/fields/SegmentedControl.tsx'
import { ColorSlotRow, GradientSlotRow, newColor } from './slotRows.tsx'
import { useBusy, withoutKey, type StepProps } from './step.ts'

type Props = Pick<StepProps, 'draft' | 'onChange'>
const harmonies = segmentsOf({ analogous: 'Analogous', complementary: 'Complementary' })
const twoColumns = { display: 'grid', gridTemplateColumns: 'repeat(2, minmax(0, 1fr))', gap: '6px 16px' }

function SuggestedTile({
  label,
  hex,
  isLocked,
  onToggle,
}: {
  label: string
  hex: string
  isLocked: boolean
  onToggle: () => void
}) {
  const Icon = isLocked ? LockOutlined : LockOpenOutlined
  return (
    <Box sx={{ minWidth: 0, fontSize: 11 }}>
      <Box
        sx={{
          height: 36,
          borderRadius: 1,
          bgcolor: hex,
          border: '1px solid var(--border-default)',
          textAlign: 'right',
        }}
      >
        <IconButton
          size="small"
          aria-label={`${isLocked ? 'Unlock' : 'Lock'} ${label}`}
          onClick={onToggle}
          sx={{ p: 0.25, m: 0.25, color: '#fff', '&, &:hover': { bgcolor: isLocked ? 'primary.main' : '#0008' } }}
        >
          <Icon sx={{ fontSize: 13 }} />
        </IconButton>
      </Box>
      <Typography noWrap variant="inherit">
        {label}
      </Typography>
      <Typography variant="inherit" color="textSecondary">
        {hex.toUpperCase()}
      </Typography>
    </Box>
  )
}

export function SuggestedPaletteSection({ draft, onChange }: Props) {
  const [suggestion, setSuggestion] = useState<SuggestedPalette | null>(null)
  const [locks, setLocks] = useState<Partial<Record<ColorSlot, boolean>>>({})
  const [harmony, setHarmony] = useState<Harmony>('analogous')
  const primaryHex = draft.colors.primary
  if (!primaryHex) return null
  const generate = () => {
    const locked = colorSlots
      .filter(({ key }) => locks[key])
      .map(({ key }) => [key, suggestion?.[key].hex ?? draft.colors[key]] as const)
    setSuggestion(suggestBrandPalette({ primaryHex, harmony, locked: Object.fromEntries(locked) }))
  }
  const all = <Field extends 'hex' | 'recipe'>(field: Field) =>
    Object.fromEntries(colorSlots.map(({ key }) => [key, suggestion![key][field]]))
  return (
    <Section title="Suggested palette">
      <Box sx={{ display: 'flex', gap: 1, alignItems: 'center', justifyContent: 'space-between', flexWrap: 'wrap' }}>
        <Box sx={{ width: 240 }}>
          <SegmentedControl label="Harmony" value={harmony} options={harmonies} onChange={setHarmony} />
        </Box>
        <Button onClick={generate}>{suggestion ? 'Regenerate' : 'Generate suggested palette'}</Button>
      </Box>
      {suggestion && (
        <>
          <Box sx={{ display: 'grid', gridTemplateColumns: 'repeat(5, minmax(0, 1fr))', gap: 1 }}>
            {colorSlots.map(({ key, label }) => (
              <SuggestedTile
                key={key}
                label={label}
                hex={suggestion[key].hex}
                isLocked={locks[key] === true}
                onToggle={() => setLocks({ ...locks, [key]: !locks[key] })}
              />
            ))}
          </Box>
          <Button
            variant="outlined"
            onClick={() => onChange({ ...draft, colors: all('hex'), colorRecipes: all('recipe') })}
          >
            Apply suggested palette
          </Button>
        </>
      )}
    </Section>
  )
}

function ExtraColors({ draft, onChange }: Props) {
  const { colorExtras: extras } = draft
  const set = (colorExtras: typeof extras) => onChange({ ...draft, colorExtras })
  return (
    <Section title="Extra palette">
      {extras.map((extra, at) => (
        <ColorSlotRow
          key={at}
          label={extra.name}
          value={extra.hex}
          onValue={(hex) => set(extras.with(at, { ...extra, hex }))}
          onRename={(name) => set(extras.with(at, { ...extra, name }))}
          onClear={() => set(extras.toSpliced(at, 1))}
        />
      ))}
      <Button
        sx={{ justifySelf: 'start' }}
        onClick={() => set([...extras, { hex: newColor, name: `Extra ${extras.length + 1}` }])}
      >
        Add extra color
      </Button>
    </Section>
  )
}

function Gradients({ draft, onChange }: Props) {
  const { gradients, gradientExtras: extras, colors } = draft
  const ends = [colors.primary ?? newColor, colors.secondary ?? colors.accent ?? '#222222']
  const fallback: GradientFill = {
    type: 'linear',
    angle: 45,
    colorStops: ends.map((color, offset) => ({ offset, color, opacity: 1 })),
  }
  const set = (gradientExtras: typeof extras) => onChange({ ...draft, gradientExtras })
  return (
    <Section title="Gradients">
      {gradientSlots.map(({ key, label }) => (
        <GradientSlotRow
          key={key}
          {...{ label, fallback }}
          value={gradients[key]}
          onValue={(value) => onChange({ ...draft, gradients: { ...gradients, [key]: value } })}
          onClear={() => onChange({ ...draft, gradients: withoutKey(gradients, key) })}
        />
      ))}
      {extras.map((extra, at) => (
        <GradientSlotRow
          key={at}
          label={extra.name}
          value={extra.value}
          fallback={fallback}
          onValue={(value) => set(extras.with(at, { ...extra, value }))}
          onRename={(name) => set(extras.with(at, { ...extra, name }))}
          onClear={() => set(extras.toSpliced(at, 1))}
        />
      ))}
      <Button
        sx={{ justifySelf: 'start' }}
        onClick={() => set([...extras, { value: fallback, name: `Gradient ${extras.length + 1}` }])}
      >
        Add extra gradient
      </Button>
    </Section>
  )
}

export function BrandPaletteStep({ draft, onChange, thumbs }: StepProps) {
  const [isBusy, run] = useBusy()
  const logo = thumbs[draft.logos.primary?.assetHash ?? '']
  const suggest = async () => {
    const found = await extractLogoColors(logo!, 5)
    onChange((latest) => ({ ...latest, colors: withLogoColors(latest.colors, found) }))
  }
  const setColors = (key: ColorSlot, colors: BrandKitDraft['colors']) =>
    onChange({ ...draft, colors, colorRecipes: withoutKey(draft.colorRecipes, key) })
  return (
    <>
      {logo && (
        <Button variant="outlined" sx={{ justifySelf: 'start' }} loading={isBusy} onClick={() => void run(suggest)}>
          Suggest from logo
        </Button>
      )}
      <Box sx={twoColumns}>
        {colorSlots.map(({ key, label }) => (
          <ColorSlotRow
            key={key}
            label={label}
            value={draft.colors[key]}
            onValue={(hex) => setColors(key, { ...draft.colors, [key]: hex })}
            onClear={() => setColors(key, withoutKey(draft.colors, key))}
          />
        ))}
      </Box>
      <SuggestedPaletteSection {...{ draft, onChange }} />
      <ExtraColors {...{ draft, onChange }} />
      <Gradients {...{ draft, onChange }} />
    </>
  )
}
