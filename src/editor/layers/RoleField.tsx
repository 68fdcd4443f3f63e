import Box from '@mui/material/Box'
import MenuItem from '@mui/material/MenuItem'
import Select from '@mui/material/Select'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import type { RoleRecord } from '../../services/projectFolder/library/roles/roleRecords.ts'
import { useRoles } from '../../services/projectFolder/library/roles/useRoles.ts'

/** Far apart on the colour wheel for roles that stand next to each other. */
const colorOf = (roles: readonly RoleRecord[], id: string) =>
  `hsl(${(roles.findIndex((role) => role.id === id) * 137) % 360} 65% 60%)`

const Dot = ({ color, isFaint = false }: { color: string; isFaint?: boolean }) => (
  <Box
    component="span"
    style={{ background: color, opacity: isFaint ? 0.55 : 1 }}
    sx={{ width: 8, height: 8, mr: 1, flexShrink: 0, borderRadius: '50%' }}
  />
)
const quiet = { fontStyle: 'italic', color: 'text.disabled' }

function Shown({ layer, roles }: { layer: Layer; roles: readonly RoleRecord[] }) {
  const id = layer.role ?? layer.inferredRole
  if (!id) return <Box sx={quiet}>None</Box>
  const label = roles.find((role) => role.id === id)?.label ?? id
  const isGuess = !layer.role
  return (
    <Box sx={{ display: 'flex', alignItems: 'center' }}>
      <Dot color={colorOf(roles, id)} isFaint={isGuess} />
      {isGuess ? <Box sx={{ fontStyle: 'italic', opacity: 0.75 }}>{label} (auto)</Box> : label}
    </Box>
  )
}

function choose(layerId: string, role: string): void {
  const state = useEditorStore.getState()
  state.updateLayer(layerId, { role: role || undefined } as Partial<Layer>)
  state.pushHistory()
}

/** What the chosen layer is for, by which themes know its place. */
export function RoleField({ layer }: { layer: Layer }) {
  const roles = useRoles('layer').filter(({ hidden, id }) => !hidden || id === layer.role)
  return (
    <Box
      component="label"
      sx={{
        display: 'grid',
        gridTemplateColumns: 'auto 1fr',
        gap: 1,
        alignItems: 'center',
      }}
    >
      <span id="layer-role">Role</span>
      <Select
        size="small"
        displayEmpty
        labelId="layer-role"
        value={layer.role ?? ''}
        renderValue={() => <Shown layer={layer} roles={roles} />}
        onChange={({ target }) => choose(layer.id, target.value)}
        MenuProps={{ slotProps: { paper: { sx: { maxHeight: 300 } } } }}
        sx={{ minWidth: 0, height: 28, fontSize: 'inherit' }}
      >
        <MenuItem value="" sx={quiet}>
          {layer.inferredRole ? 'Auto-detect' : 'None'}
        </MenuItem>
        {roles.map(({ id, label }) => (
          <MenuItem key={id} value={id}>
            <Dot color={colorOf(roles, id)} />
            {label}
          </MenuItem>
        ))}
      </Select>
    </Box>
  )
}
