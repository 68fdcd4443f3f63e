import Close from '@mui/icons-material/Close'
import ErrorOutline from '@mui/icons-material/ErrorOutlineOutlined'
import InfoOutlined from '@mui/icons-material/InfoOutlined'
import WarningAmber from '@mui/icons-material/WarningAmber'
import Button from '@mui/material/Button'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import IconButton from '@mui/material/IconButton'
import List from '@mui/material/List'
import ListItem from '@mui/material/ListItem'
import ListItemIcon from '@mui/material/ListItemIcon'
import ListItemText from '@mui/material/ListItemText'
import Typography from '@mui/material/Typography'
import { useMemo } from 'react'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { framePorts, type DesignCheck, type DesignProblem } from '../ports.ts'

const icons = { error: ErrorOutline, warning: WarningAmber, note: InfoOutlined }
const colors = { error: 'error', warning: 'warning', note: 'info' } as const
const levelNames = { error: 'Error', warning: 'Warning', note: 'Note' }

/** The slides that a check of the design looks at, here and before a design is handed in. */
export const collectActiveFileSlides = ({ slides, activeFileId }: Pick<EditorState, 'slides' | 'activeFileId'>) =>
  slides.filter((slide) => slide.fileId === activeFileId)

function DesignCheckRow({ row, jump }: { row: DesignProblem; jump: (row: DesignProblem) => void }) {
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

interface DialogProps extends DesignCheck {
  open: boolean
  close: () => void
  jump: (row: DesignProblem) => void
}
export function DesignCheckDialog({ open, close, errors, warnings, notes, jump }: DialogProps) {
  const rows = [...errors, ...warnings, ...notes]
  return (
    <Dialog open={open} onClose={close} maxWidth="sm" fullWidth aria-labelledby="design-check-title">
      <DialogTitle id="design-check-title">Check design</DialogTitle>
      <IconButton aria-label="Close" onClick={close} sx={{ position: 'absolute', right: 12, top: 12 }}>
        <Close fontSize="small" />
      </IconButton>
      <DialogContent dividers>
        {rows.length === 0 && <Typography align="center">No issues found.</Typography>}
        <List dense disablePadding>
          {rows.map((row, index) => (
            <DesignCheckRow key={`${row.slideId}-${row.layerId ?? 'slide'}-${index}`} row={row} jump={jump} />
          ))}
        </List>
      </DialogContent>
      <DialogActions>
        <Button onClick={close}>Close</Button>
      </DialogActions>
    </Dialog>
  )
}

function OpenPanel({ checkDesign }: { checkDesign: (slides: EditorState['slides']) => DesignCheck }) {
  const slides = useEditorStore((state) => state.slides)
  const activeFileId = useEditorStore((state) => state.activeFileId)
  const close = useEditorStore((state) => state.closeCheckDesignPanel)
  const found = useMemo(
    () => checkDesign(collectActiveFileSlides({ slides, activeFileId })),
    [checkDesign, slides, activeFileId],
  )
  const jump = async ({ slideId, layerId }: DesignProblem) => {
    close()
    await useEditorStore.getState().setActiveSlide(slideId)
    if (layerId) useEditorStore.getState().selectLayer(layerId)
  }
  return <DesignCheckDialog open close={close} {...found} jump={(row) => void jump(row)} />
}

/** Looks at the slides only while it is open. */
export function DesignCheckPanel() {
  const isOpen = useEditorStore((state) => state.checkDesignPanelOpen)
  const { checkDesign } = framePorts.use()
  return isOpen && checkDesign ? <OpenPanel checkDesign={checkDesign} /> : null
}
