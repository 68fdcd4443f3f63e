import Box from '@mui/material/Box'
import { NameField } from '../../ui/fields/NameField.tsx'

interface Props {
  name: string
  isEditing: boolean
  onEdit: (isEditing: boolean) => void
  onRename?: ((name: string) => void) | undefined
}

/** A slide's name; a double click turns it into a field. */
export function SlideName({ name, isEditing, onEdit, onRename }: Props) {
  if (!isEditing)
    return (
      <Box
        component="span"
        title={name}
        onDoubleClick={(event) => {
          if (!onRename) return
          event.stopPropagation()
          onEdit(true)
        }}
        sx={{ flex: 1, minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' }}
      >
        {name}
      </Box>
    )
  return <NameField label="Slide name" name={name} onRename={(text) => onRename?.(text)} onEnd={() => onEdit(false)} />
}
