import DeleteOutlined from '@mui/icons-material/DeleteOutlined'
import LabelOutlined from '@mui/icons-material/LabelOutlined'
import Lock from '@mui/icons-material/Lock'
import LockOpen from '@mui/icons-material/LockOpen'
import RestartAlt from '@mui/icons-material/RestartAlt'
import VisibilityOffOutlined from '@mui/icons-material/VisibilityOffOutlined'
import VisibilityOutlined from '@mui/icons-material/VisibilityOutlined'
import Box from '@mui/material/Box'
import MenuItem from '@mui/material/MenuItem'
import Select from '@mui/material/Select'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { slideRoles } from '../../../content/pour/designRoles.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { slotNames, type RoleKind, type RoleRecord } from '../../../services/projectFolder/library/roles/roleRecords.ts'
import {
  deleteRole,
  isRoleChanged,
  resetRole,
  updateRegistryRole,
} from '../../../services/projectFolder/library/roles/rolesRegistry.ts'
import { CommittedField, confirmDelete, RowButton, saving } from './vocabularyParts.tsx'

export const roleColumns = {
  display: 'grid',
  gridTemplateColumns: 'minmax(0, 1fr) minmax(0, 1.1fr) 30px 34px 52px 36px 30px',
  alignItems: 'center',
  justifyItems: 'center',
  gap: 0.75,
  py: 0.375,
}
const tips = {
  slide: 'The role whose layouts and fit this one borrows when nothing more specific matches.',
  layer: 'The slot this box fills when content pours into it.',
}

interface ChoiceProps {
  kind: RoleKind
  label: string
  value: string
  parents: readonly RoleRecord[]
  /** What stands for no choice; without it one must be made. */
  none?: string | undefined
  disabled?: boolean | undefined
  onChange: (value: string) => void
}
/** What a slide role pours like, or the slot that a layer role fills. */
export function PourChoice({ kind, label, value, parents, none, disabled, onChange }: ChoiceProps) {
  const options = kind === 'slide' ? parents : slotNames.map((id) => ({ id, label: id }))
  const chosen = options.find(({ id }) => id === value)
  return (
    <Select
      fullWidth
      displayEmpty
      size="small"
      title={tips[kind]}
      value={chosen ? value : ''}
      disabled={disabled}
      renderValue={() => chosen?.label ?? (value || !none ? 'Pours like…' : <em>{none}</em>)}
      onChange={({ target }) => onChange(target.value)}
      inputProps={{ 'aria-label': label }}
      sx={{ maxWidth: 220, '& [role=combobox]': { py: 0.625, pl: 1 } }}
    >
      {none && (
        <MenuItem value="">
          <em>{none}</em>
        </MenuItem>
      )}
      {options.map(({ id, label: text }) => (
        <MenuItem key={id} value={id}>
          {text}
        </MenuItem>
      ))}
    </Select>
  )
}

const useUsageCount = ({ id, kind }: RoleRecord): number =>
  useEditorStore(({ slides, layers }) =>
    kind === 'slide'
      ? slides.filter(({ designRole }) => designRole === id).length
      : layers.filter(({ role }) => role === id).length,
  )

function ResetOrDelete({ role, usageCount }: { role: RoleRecord; usageCount: number }) {
  const { id, kind, label, locked } = role
  const remove = async () => {
    if (await confirmDelete(label, usageCount, kind)) await saving(deleteRole(id, kind, { usageCount }))
  }
  if (!role.builtIn)
    return (
      <RowButton label={`Delete ${label}`} disabled={locked} onClick={remove}>
        <DeleteOutlined />
      </RowButton>
    )
  if (locked || !isRoleChanged(role)) return null
  return (
    <RowButton
      label={`Reset ${label} to program default`}
      tip="Reset to program default"
      onClick={() => saving(resetRole(id, kind))}
    >
      <RestartAlt />
    </RowButton>
  )
}

function OtherNames({
  role: { label, aliases = [] },
  onChange,
}: {
  role: RoleRecord
  onChange: (names: string[]) => void
}) {
  const commit = (text: string) => {
    const names = text.split(',').flatMap((name) => name.trim() || [])
    if (names.join(' ') !== aliases.join(' ')) onChange(names)
  }
  return (
    <Box sx={{ pl: 2, pb: 1 }}>
      <CommittedField
        label={`Other names for ${label}`}
        placeholder="other names, comma separated"
        value={aliases.join(', ')}
        onCommit={commit}
      />
      <Typography variant="caption" color="textSecondary">
        Matched against imported or legacy role names when pouring foreign content.
      </Typography>
    </Box>
  )
}

function defaultText({ id, kind }: RoleRecord): string {
  if (kind === 'layer') return 'No slot'
  return slideRoles.some(([known, ladder]) => known === id && ladder) ? 'Program default ladder' : 'Nothing — generic'
}

export function RoleRow({ role, parents }: { role: RoleRecord; parents: readonly RoleRecord[] }) {
  const { id, kind, label, locked, hidden } = role
  const [showsNames, setShowsNames] = useState(false)
  const usageCount = useUsageCount(role)
  const update = (patch: Partial<RoleRecord>) => void saving(updateRegistryRole(id, kind, patch))
  const [isSlide, hasAliases] = [kind === 'slide', Boolean(role.aliases?.length)]
  const field = isSlide ? 'pourLike' : 'slot'
  return (
    <Box role="group" aria-label={label} sx={{ opacity: hidden && isSlide ? 0.55 : 1 }}>
      <Box sx={roleColumns}>
        <CommittedField
          label={`Name for ${label}`}
          value={label}
          onCommit={(text) => text && update({ label: text })}
        />
        <PourChoice
          {...{ kind, parents }}
          label={isSlide ? `Pours like, for ${label}` : `Fills slot, for ${label}`}
          value={role[field] ?? ''}
          none={defaultText(role)}
          disabled={locked}
          onChange={(value) => update({ [field]: value || undefined })}
        />
        <RowButton
          label={showsNames ? `Hide other names for ${label}` : `Show other names for ${label}`}
          tip={hasAliases ? 'Other names (set)' : 'Other names'}
          isOn={hasAliases}
          onClick={() => setShowsNames(!showsNames)}
        >
          <LabelOutlined />
        </RowButton>
        <RowButton
          label={`${locked ? 'Unlock' : 'Lock'} ${label}`}
          isOn={locked}
          onClick={() => update({ locked: !locked })}
        >
          {locked ? <Lock /> : <LockOpen />}
        </RowButton>
        <Typography color="textSecondary">{usageCount || '—'}</Typography>
        <span>
          {isSlide && (
            <RowButton label={`${hidden ? 'Restore' : 'Hide'} ${label}`} onClick={() => update({ hidden: !hidden })}>
              {hidden ? <VisibilityOffOutlined /> : <VisibilityOutlined />}
            </RowButton>
          )}
        </span>
        <ResetOrDelete {...{ role, usageCount }} />
      </Box>
      {showsNames && <OtherNames role={role} onChange={(aliases) => update({ aliases })} />}
    </Box>
  )
}
