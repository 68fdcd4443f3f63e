import Button from '@mui/material/Button'
import ListSubheader from '@mui/material/ListSubheader'
import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import type { FieldValue } from '../../content/quickCreate/fields.ts'
import { bindingToken } from '../../layers/textBinding.ts'
import type { ProviderVariable } from '../../services/providers/records.ts'
import { useProviders } from '../../services/providers/useProviders.ts'

const wordsOf = (value: unknown) => (typeof value === 'string' ? value : '')

interface Props {
  literal: string
  onBind: (value: FieldValue) => void
}

/** The field follows the plan of the coming service. Offered where one is known. */
export function PlanBindingButton({ literal, onBind }: Props) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const variables = [...(useProviders().get('pco')?.variables.values() ?? [])]
  if (!variables.length) return null
  const pick = ({ id, name, value }: ProviderVariable) => {
    setAnchor(null)
    const binding = { slug: `pco:${id}`, position: name, kind: 'plan', template: bindingToken('pco', id) }
    onBind({ literal, binding: { ...binding, resolvedName: wordsOf(value) } })
  }
  const rows = variables.flatMap((variable, at) => [
    variable.category !== variables[at - 1]?.category && (
      <ListSubheader key={variable.category} sx={{ lineHeight: '32px' }}>
        {variable.category}
      </ListSubheader>
    ),
    <MenuItem key={variable.id} onClick={() => pick(variable)} sx={{ justifyContent: 'space-between', gap: 3 }}>
      {variable.name}
      <Typography noWrap variant="caption" color="textSecondary" sx={{ maxWidth: 220 }}>
        {wordsOf(variable.value)}
      </Typography>
    </MenuItem>,
  ])
  return (
    <>
      <Button
        size="small"
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
        sx={{ justifySelf: 'start', mt: -1.5 }}
      >
        Bind to plan...
      </Button>
      <Menu
        open={anchor !== null}
        anchorEl={anchor}
        onClose={() => setAnchor(null)}
        slotProps={{ list: { dense: true } }}
      >
        {rows}
      </Menu>
    </>
  )
}
