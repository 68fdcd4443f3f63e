import Box from '@mui/material/Box'
import FormControlLabel from '@mui/material/FormControlLabel'
import MenuItem from '@mui/material/MenuItem'
import Switch from '@mui/material/Switch'
import TextField from '@mui/material/TextField'
import {
  projectPolicies,
  standardLicenses,
  withUsagePolicy,
  type ProjectSharingTerms,
} from '../../services/projectFolder/model/sharingTerms.ts'

export const SwitchRow = ({ label, isOn, set }: { label: string; isOn: boolean; set: (isOn: boolean) => void }) => (
  <FormControlLabel
    label={label}
    sx={{ ml: 0, gap: 1 }}
    control={<Switch size="small" checked={isOn} onChange={(_event, next) => set(next)} />}
  />
)

const texts = [
  ['attributionText', 'Attribution / credit line'],
  ['rightsStatement', 'Usage notes (optional)'],
  ['contact', 'Contact (optional)'],
  ['sourceUrl', 'Original source URL'],
] as const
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
        <TextField
          className="wide"
          multiline
          rows={3}
          label="Custom license text"
          value={terms.license}
          onChange={(event) => setLicense(event.target.value)}
        />
      )}
      {texts.map(([name, label]) => (
        <TextField
          key={name}
          label={label}
          value={terms[name] ?? ''}
          onChange={(event) => onChange({ ...terms, [name]: event.target.value })}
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
