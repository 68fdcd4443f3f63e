import List from '@mui/material/List'
import ListItemButton from '@mui/material/ListItemButton'
import ListItemText from '@mui/material/ListItemText'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { listDesignRoles } from '../services/projectFolder/library/roles/rolesRegistry.ts'
import { DialogFrame } from '../ui/dialogs/DialogFrame.tsx'
import { QuietButton } from '../ui/dialogs/buttons.tsx'

/** What a slide is for decides which of a theme's templates it takes. */
export function ChangeRoleDialog({ slideId, onClose }: { slideId: string; onClose: () => void }) {
  const currentRole = useEditorStore((state) => state.slides.find(({ id }) => id === slideId)?.designRole)
  const pick = (designRole: string) => {
    useEditorStore.getState().setSlideRoleOverride(slideId, designRole)
    useEditorStore.getState().updateSlide(slideId, { designRole })
    onClose()
  }
  return (
    <DialogFrame
      title="Change role"
      isBare
      onClose={onClose}
      actions={<QuietButton onClick={onClose}>Cancel</QuietButton>}
    >
      <List dense aria-label="Roles" sx={{ overflowY: 'auto', px: 1 }}>
        {listDesignRoles().map(({ id, label }) => (
          <ListItemButton
            key={id}
            selected={id === currentRole}
            autoFocus={id === (currentRole ?? 'generic')}
            aria-current={id === currentRole}
            onClick={() => pick(id)}
          >
            <ListItemText primary={label} />
          </ListItemButton>
        ))}
      </List>
    </DialogFrame>
  )
}
