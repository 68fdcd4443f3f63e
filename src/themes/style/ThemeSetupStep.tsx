import Box from '@mui/material/Box'
import Checkbox from '@mui/material/Checkbox'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import FormControlLabel from '@mui/material/FormControlLabel'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import { useState, type SubmitEvent } from 'react'
import { builtInRoleLabel } from '../../content/pour/designRoles.ts'
import { Section } from '../../ui/dialogs/Section.tsx'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { useTemplates } from '../TemplateTile.tsx'
import { told } from '../themeActions.ts'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'

interface RolesProps {
  roles: readonly string[]
  leftOut: readonly string[]
  onChange: (leftOut: string[]) => void
}
const RoleChoices = ({ roles, leftOut, onChange }: RolesProps) => (
  <Section title="Include templates">
    <Box sx={{ display: 'grid', gridTemplateColumns: 'repeat(3, 1fr)' }}>
      {roles.map((role) => (
        <FormControlLabel
          key={role}
          label={builtInRoleLabel(role)}
          checked={!leftOut.includes(role)}
          onChange={(_event, isOn) => onChange(isOn ? leftOut.filter((one) => one !== role) : [...leftOut, role])}
          control={<Checkbox size="small" sx={{ py: 0.5 }} />}
        />
      ))}
    </Box>
  </Section>
)

/** The name of a new theme, and which templates it takes from which other. */
export function ThemeSetupStep({ onCreated, onClose }: { onCreated: (themeId: string) => void; onClose: () => void }) {
  const themes = useEditorStore((state) => state.themes).filter(({ missing }) => !missing)
  const [name, setName] = useState('')
  const [chosenId, setChosenId] = useState(useEditorStore.getState().activeThemeId)
  const [leftOut, setLeftOut] = useState<string[]>([])
  const [isBusy, setBusy] = useState(false)
  const base = themes.find(({ id }) => id === chosenId) ?? themes[0] ?? null
  const offered = [...new Set(useTemplates(base)?.flatMap(({ designRole }) => designRole ?? []))]
  const roles = offered.filter((role) => !leftOut.includes(role))
  const isReady = name.trim() !== '' && roles.length > 0 && !isBusy
  const submit = (event: SubmitEvent) => {
    event.preventDefault()
    if (!isReady || !base) return
    setBusy(true)
    const create = () =>
      useEditorStore.getState().createThemeFromBaseAction({ baseThemeId: base.id, roles, name: name.trim() })
    told('The theme could not be created.', create).then(onCreated, () => setBusy(false))
  }
  return (
    <Box component="form" onSubmit={submit} sx={{ display: 'contents' }}>
      <DialogContent sx={{ display: 'grid', gap: 2, pt: 1 }}>
        <TextField autoFocus label="Theme name" value={name} onChange={({ target }) => setName(target.value)} />
        <TextField
          select
          label="Start from"
          disabled={!base}
          helperText={!base && 'No base themes available'}
          value={base?.id ?? ''}
          onChange={({ target }) => setChosenId(target.value)}
        >
          {themes.map((theme) => (
            <MenuItem key={theme.id} value={theme.id}>
              {theme.name}
            </MenuItem>
          ))}
        </TextField>
        <RoleChoices roles={offered} leftOut={leftOut} onChange={setLeftOut} />
      </DialogContent>
      <DialogActions>
        <QuietButton onClick={onClose}>Cancel</QuietButton>
        <MainButton type="submit" disabled={!isReady}>
          Continue
        </MainButton>
      </DialogActions>
    </Box>
  )
}
