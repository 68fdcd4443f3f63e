import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Checkbox from '@mui/material/Checkbox'
import Chip from '@mui/material/Chip'
import FormControlLabel from '@mui/material/FormControlLabel'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import type { GradientFill } from '../../fills/fill.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { gradientValueToFillGradient } from '../../layers/swatches/propagateSwatch.ts'
import { brandPolicies, colorSlots, fontRoles, gradientSlots, logoRoles } from '../../services/brands/brandKit.ts'
import { otherPinnedSwatches, type BrandKitDraft } from '../../services/brands/brandKitDraft.ts'
import { gradientCss } from '../../ui/colors/gradientStops.ts'
import { Section } from '../../ui/dialogs/Section.tsx'
import { Hint } from '../../ui/fields/fieldLayout.tsx'
import { SegmentedControl } from '../../ui/fields/SegmentedControl.tsx'
import { Thumb } from './mediaParts.tsx'
import type { StepProps } from './step.ts'

function chipsOf({
  colors,
  colorExtras,
  fonts,
  gradients,
  gradientExtras,
}: BrandKitDraft): { label: string; paint?: string }[] {
  const paintOf = (value: GradientFill) => gradientCss(gradientValueToFillGradient(value))
  return [
    ...colorSlots.flatMap(({ key }) => (colors[key] ? { label: colors[key], paint: colors[key] } : [])),
    ...colorExtras.map(({ name, hex }) => ({ label: `${name}: ${hex}`, paint: hex })),
    ...fontRoles.flatMap(({ key, label }) =>
      fonts[key] ? { label: `${label}: ${fonts[key].family} ${fonts[key].weight ?? ''}`.trim() } : [],
    ),
    ...gradientSlots.flatMap(({ key, label }) => (gradients[key] ? { label, paint: paintOf(gradients[key]) } : [])),
    ...gradientExtras.map(({ name, value }) => ({ label: name, paint: paintOf(value) })),
  ]
}

function Summary({ draft, thumbs }: StepProps) {
  const logo = thumbs[draft.logos.primary?.assetHash ?? '']
  const pictures = [
    ...logoRoles.flatMap(({ key, title }) => (draft.logos[key] ? { ...draft.logos[key], name: title } : [])),
    ...draft.vectors,
    ...draft.photos,
  ]
  return (
    <>
      <Box sx={{ display: 'flex', gap: 1.5, alignItems: 'center' }}>
        {logo && (
          <Box component="img" src={logo} alt="Primary logo" sx={{ height: 40, maxWidth: 120, objectFit: 'contain' }} />
        )}
        <Box>
          <Typography variant="subtitle1">{draft.name.trim() || 'Untitled brand'}</Typography>
          {draft.description && <Hint>{draft.description}</Hint>}
        </Box>
      </Box>
      <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 0.5 }}>
        {chipsOf(draft).map(({ label, paint }, at) => (
          <Chip
            key={at}
            size="small"
            label={label}
            {...(paint && { icon: <Box sx={{ width: 12, height: 12, borderRadius: '50%', background: paint }} /> })}
          />
        ))}
      </Box>
      {pictures.length > 0 && (
        <Section title="Every image below is shared with subscribers">
          <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1 }}>
            {pictures.map(({ assetHash, name }, at) => (
              <Box key={at} sx={{ width: 80 }}>
                <Thumb src={thumbs[assetHash]} heightPx={48} />
                <Typography noWrap variant="caption" component="div">
                  {name}
                </Typography>
              </Box>
            ))}
          </Box>
        </Section>
      )}
    </>
  )
}

export function BrandReviewStep(props: StepProps) {
  const { draft, onChange } = props
  const { sharing } = draft
  const others = otherPinnedSwatches(
    draft,
    useEditorStore((state) => state.swatches),
  )
  const set = (terms: Partial<typeof sharing>) => onChange({ ...draft, sharing: { ...sharing, ...terms } })
  const field = (name: 'attributionText' | 'rightsStatement' | 'contact') => ({
    value: sharing[name],
    onChange: ({ target }: { target: { value: string } }) => set({ [name]: target.value }),
    slotProps: { inputLabel: { shrink: true } },
  })
  const holder = draft.owner.trim() || draft.name.trim() || 'your organization'
  return (
    <>
      <Summary {...props} />
      <Section title="How may other organizations use your brand?">
        <SegmentedControl
          label="Usage policy"
          size="medium"
          value={sharing.usagePolicy}
          options={brandPolicies.map(({ id, label }) => ({ value: id as string, label }))}
          onChange={(usagePolicy) => set({ usagePolicy })}
        />
      </Section>
      {sharing.usagePolicy === 'attribution' && (
        <TextField
          {...field('attributionText')}
          label="Credit line"
          placeholder={`Brand assets courtesy of ${holder}`}
          helperText="Shown to subscribers and available for their credits screens"
        />
      )}
      <TextField
        {...field('rightsStatement')}
        multiline
        minRows={2}
        label="Usage notes (optional)"
        placeholder="e.g. Please don't alter the logo; photos are for internal use only"
      />
      <TextField {...field('contact')} label="Contact (optional)" placeholder="brand questions go to…" />
      <FormControlLabel
        label={`I have permission to share everything shown above with subscribing organizations — including any photos of people.${draft.photos.length ? ' (required to finish)' : ''}`}
        control={
          <Checkbox
            checked={sharing.consentAffirmed}
            onChange={(_event, consentAffirmed) => set({ consentAffirmed })}
          />
        }
      />
      <Alert severity="info">
        Finishing marks this project as a brand. Everything above — plus any swatches you've already pinned — becomes
        visible to organizations that subscribe to it.
        {others.length > 0 && (
          <div>{`Also publishing ${others.length} previously pinned swatch${others.length === 1 ? '' : 'es'}: ${others.map(({ name }) => name).join(', ')}`}</div>
        )}
      </Alert>
    </>
  )
}
