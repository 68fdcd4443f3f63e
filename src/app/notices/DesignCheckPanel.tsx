import ErrorOutline from '@mui/icons-material/ErrorOutlineOutlined'
import InfoOutlined from '@mui/icons-material/InfoOutlined'
import WarningAmber from '@mui/icons-material/WarningAmber'
import Button from '@mui/material/Button'
import List from '@mui/material/List'
import ListItem from '@mui/material/ListItem'
import ListItemIcon from '@mui/material/ListItemIcon'
import ListItemText from '@mui/material/ListItemText'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { roleCheckInputFromSlides } from '../../hooks/packs/roleCheckInput.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { validateThemeRoles, type RoleCheck, type RoleIssue } from '../../services/packs/roleCheck.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { QuietButton } from '../../ui/dialogs/buttons.tsx'

const icons = { error: ErrorOutline, warning: WarningAmber, note: InfoOutlined }
const colors = { error: 'error', warning: 'warning', note: 'info' } as const
const levelNames = { error: 'Error', warning: 'Warning', note: 'Note' }

function DesignCheckRow({ row, jump }: { row: RoleIssue; jump: (row: RoleIssue) => void }) {
  const Icon = icons[row.level]
  return (
    <ListItem
      disableGutters
      secondaryAction={
        <Button size="small" variant="outlined" aria-label={`Jump to ${row.slideName}`} onClick={() => jump(row)}>
          Jump to
        </Button>
      }
    >
      <ListItemIcon sx={{ minWidth: 34 }}>
        <Icon fontSize="small" color={colors[row.level]} titleAccess={levelNames[row.level]} />
      </ListItemIcon>
      <ListItemText
        sx={{ pr: 8 }}
        primary={row.message}
        secondary={row.layerName ? `${row.slideName} · ${row.layerName}` : row.slideName}
      />
    </ListItem>
  )
}

interface DialogProps extends RoleCheck {
  close: () => void
  jump: (row: RoleIssue) => void
}
function DesignCheckDialog({ close, errors, warnings, notes, jump }: DialogProps) {
  const rows = [...errors, ...warnings, ...notes]
  return (
    <DialogFrame
      title="Check design"
      onClose={close}
      maxWidth="sm"
      actions={<QuietButton onClick={close}>Close</QuietButton>}
    >
      {rows.length === 0 && <Typography align="center">No issues found.</Typography>}
      <List dense disablePadding>
        {rows.map((row, index) => (
          <DesignCheckRow key={`${row.slideId}-${row.layerId ?? 'slide'}-${index}`} row={row} jump={jump} />
        ))}
      </List>
    </DialogFrame>
  )
}

/** Looks at the slides as they are when it opens: nothing changes behind it. */
export function DesignCheckPanel() {
  const close = useEditorStore((state) => state.closeCheckDesignPanel)
  const [found] = useState(() => validateThemeRoles(roleCheckInputFromSlides(useEditorStore.getState())))
  const jump = async ({ slideId, layerId }: RoleIssue) => {
    close()
    await useEditorStore.getState().setActiveSlide(slideId)
    if (layerId) useEditorStore.getState().selectLayer(layerId)
  }
  return <DesignCheckDialog close={close} {...found} jump={(row) => void jump(row)} />
}
