import Box from '@mui/material/Box'
import FormControlLabel from '@mui/material/FormControlLabel'
import Switch from '@mui/material/Switch'
import { useState } from 'react'
import type { RoleKind, RoleRecord } from '../../../services/projectFolder/library/roles/roleRecords.ts'
import { addRole } from '../../../services/projectFolder/library/roles/rolesRegistry.ts'
import { useRoles } from '../../../services/projectFolder/library/roles/useRoles.ts'
import { Row } from '../parts.tsx'
import { PourChoice, roleColumns, RoleRow } from './RoleRow.tsx'
import { NewEntryRow, saving } from './vocabularyParts.tsx'

function NewRole({ kind, parents }: { kind: RoleKind; parents: readonly RoleRecord[] }) {
  const isSlide = kind === 'slide'
  const [value, setValue] = useState(isSlide ? 'generic' : '')
  const add = (label: string) =>
    saving(addRole({ kind, label, ...(value && { [isSlide ? 'pourLike' : 'slot']: value }) }))
  const choice = (
    <PourChoice
      {...{ kind, parents, value }}
      label={isSlide ? 'Pours like' : 'Fills slot'}
      none={isSlide ? undefined : 'No slot'}
      onChange={setValue}
    />
  )
  return (
    <NewEntryRow
      title={`New ${kind} role`}
      placeholder={isSlide ? 'Role name' : 'Box name'}
      after={choice}
      onAdd={add}
    />
  )
}

const headLook = {
  ...roleColumns,
  mt: 1,
  fontSize: 11,
  color: 'text.disabled',
  '& > :nth-of-type(-n+2)': { justifySelf: 'start' },
}
function RoleTable({ kind, showsHidden }: { kind: RoleKind; showsHidden: boolean }) {
  const roles = useRoles(kind)
  const heads = ['Name', 'Pours like', '', 'Lock', 'Used by', kind === 'slide' ? 'Show' : '']
  return (
    <Box sx={{ mb: 3 }}>
      <Box aria-hidden sx={headLook}>
        {heads.map((head, index) => (
          <span key={index}>{head}</span>
        ))}
      </Box>
      {roles
        .filter(({ hidden }) => showsHidden || !hidden)
        .map((role) => (
          <RoleRow key={role.id} role={role} parents={roles.filter((other) => other !== role)} />
        ))}
      <NewRole kind={kind} parents={roles} />
    </Box>
  )
}

export function RolesPanel() {
  const [showsHidden, setShowsHidden] = useState(false)
  return (
    <>
      <Row
        title="Slide types"
        text="What a theme calls a whole slide — built in, plus anything your organization adds."
      >
        <FormControlLabel
          label="Show hidden types"
          control={<Switch size="small" checked={showsHidden} onChange={(_event, isOn) => setShowsHidden(isOn)} />}
          sx={{ m: 0, gap: 0.5 }}
        />
      </Row>
      <RoleTable kind="slide" showsHidden={showsHidden} />
      <Row title="Layer types" text="What a text or media box on a slide is for." />
      <RoleTable kind="layer" showsHidden />
    </>
  )
}
