import Box from '@mui/material/Box'
import FormControlLabel from '@mui/material/FormControlLabel'
import MenuItem from '@mui/material/MenuItem'
import Switch from '@mui/material/Switch'
import TextField, { type TextFieldProps } from '@mui/material/TextField'
import { useState } from 'react'
import {
  projectPolicies,
  standardLicenses,
  withUsagePolicy,
  type ProjectSharingTerms,
} from '../../model/sharingTerms.ts'

export const SwitchRow = ({ label, isOn, set }: { label: string; isOn: boolean; set: (isOn: boolean) => void }) => (
  <FormControlLabel
    label={label}
    sx={{ ml: 0, gap: 1 }}
    control={<Switch size="small" checked={isOn} onChange={(_event, next) => set(next)} />}
  />
)

const texts = [
  {
    name: 'attributionText',
    label: 'Attribution / credit line',
    placeholder: 'e.g. First Community Church — 2026',
    helperText: 'Shown on the catalog page and (optionally) overlaid on shared output.',
  },
  {
    name: 'rightsStatement',
    label: 'Usage notes (optional)',
    placeholder: "e.g. Please don't alter the logo; photos are for internal use only",
    multiline: true,
    rows: 2,
  },
  { name: 'contact', label: 'Contact (optional)', placeholder: 'usage questions go to…' },
  {
    name: 'sourceUrl',
    label: 'Original source URL',
    placeholder: 'https://yourchurch.org/sermons/hope',
    helperText: 'Optional. Lets viewers find the original context.',
  },
] as const

/** Tells of its text at Enter or when it is left; Escape brings the former one back. */
function TermField({
  value,
  onCommit,
  ...field
}: Omit<TextFieldProps, 'value'> & { value: string; onCommit: (text: string) => void }) {
  const [typed, setTyped] = useState<string | null>(null)
  const commit = () => {
    if (typed !== null && typed !== value) onCommit(typed)
    setTyped(null)
  }
  const onKeyDown: TextFieldProps['onKeyDown'] = (event) => {
    if (event.key === 'Enter' && !field.multiline) commit()
    if (event.key !== 'Escape' || typed === null) return
    event.stopPropagation()
    setTyped(null)
  }
  return (
    <TextField
      {...field}
      value={typed ?? value}
      onChange={({ target }) => setTyped(target.value)}
      onBlur={commit}
      onKeyDown={onKeyDown}
    />
  )
}
const custom = 'custom'

/** How others may use a project. */
export function SharingFields({
  terms,
  onChange,
}: {
  terms: ProjectSharingTerms
  onChange: (terms: ProjectSharingTerms) => void
}) {
  const isCustom = !Object.hasOwn(standardLicenses, terms.license)
  const setLicense = (license: string) => onChange({ ...terms, license })
  const policy = projectPolicies.find(({ id }) => id === terms.usagePolicy)?.id ?? 'none'
  return (
    <Box
      sx={{
        display: 'grid',
        gridTemplateColumns: 'repeat(2, minmax(0, 1fr))',
        gap: 1.5,
        '& > .wide': { gridColumn: '1 / -1' },
      }}
    >
      <TextField
        select
        label="Usage policy"
        value={policy}
        onChange={(event) => onChange(withUsagePolicy(terms, event.target.value))}
      >
        <MenuItem value="none" disabled>
          No stated policy
        </MenuItem>
        {projectPolicies.map(({ id, label }) => (
          <MenuItem key={id} value={id}>
            {label}
          </MenuItem>
        ))}
      </TextField>
      <TextField
        select
        label="License"
        value={isCustom ? custom : terms.license}
        onChange={({ target }) => setLicense(target.value === custom ? '' : target.value)}
      >
        {Object.entries({ ...standardLicenses, [custom]: 'Custom…' }).map(([id, label]) => (
          <MenuItem key={id} value={id}>
            {label}
          </MenuItem>
        ))}
      </TextField>
      {isCustom && (
        <TermField
          placeholder="Describe the terms under which others may use this content..."
          className="wide"
          multiline
          rows={3}
          label="Custom license text"
          value={terms.license}
          onCommit={setLicense}
        />
      )}
      {texts.map(({ name, ...field }) => (
        <TermField
          key={name}
          {...field}
          value={terms[name] ?? ''}
          onCommit={(text) => onChange({ ...terms, [name]: text })}
        />
      ))}
      <div className="wide">
        <SwitchRow
          label="Show attribution overlay on shared output"
          isOn={terms.showAttributionOnOutput}
          set={(isOn) => onChange({ ...terms, showAttributionOnOutput: isOn })}
        />
      </div>
    </Box>
  )
}
