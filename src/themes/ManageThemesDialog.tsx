import MoreVert from '@mui/icons-material/MoreVert'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Chip from '@mui/material/Chip'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import Divider from '@mui/material/Divider'
import IconButton from '@mui/material/IconButton'
import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'
import Typography from '@mui/material/Typography'
import { useRef, useState } from 'react'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import type { Theme } from '../services/themes/themeRecords.ts'
import { ThemeChooserCard } from './ChooserCards.tsx'
import { duplicateTheme, editInDesigner, removalWording, removeTheme } from './themeActions.ts'
import { themeDialogs } from './themeDialogs.ts'
import { ThemeNameDialog } from './ThemeNameDialog.tsx'
import { useThemeCoverUrls } from './useThemeCoverUrls.ts'

const get = useEditorStore.getState

interface TileProps {
  theme: Theme
  coverUrl: string | undefined
  isActive: boolean
  rename: (theme: Theme) => void
}
function ThemeTile({ theme, coverUrl, isActive, rename }: TileProps) {
  const { id, name, readOnly, missing } = theme
  const button = useRef<HTMLButtonElement>(null)
  const [isOpen, setOpen] = useState(false)
  const entry = (label: string, act: () => unknown, isDisabled = false, color?: string) => (
    <MenuItem
      key={label}
      disabled={isDisabled}
      sx={{ ...(color && !isDisabled && { color }) }}
      onClick={() => {
        setOpen(false)
        act()
      }}
    >
      {label}
    </MenuItem>
  )
  const use = () => get().setActiveTheme(id)
  return (
    <Box
      component="li"
      onContextMenu={(event) => {
        event.preventDefault()
        setOpen(true)
      }}
      sx={{ position: 'relative', listStyle: 'none' }}
    >
      <ThemeChooserCard
        theme={theme}
        coverUrl={coverUrl}
        isSelected={false}
        label={missing ? name : isActive ? `Edit ${name} in Designer` : `Switch global theme to ${name}`}
        onClick={() => (missing ? setOpen(true) : isActive ? void editInDesigner(id) : use())}
      />
      {isActive && <Chip size="small" color="primary" label="Active" sx={{ position: 'absolute', top: 6, left: 6 }} />}
      <IconButton
        ref={button}
        size="small"
        aria-label={`Options of ${name}`}
        aria-haspopup="menu"
        onClick={() => setOpen(true)}
        sx={{ position: 'absolute', top: 6, right: 6, color: '#fff', bgcolor: 'rgba(0, 0, 0, 0.6)' }}
      >
        <MoreVert fontSize="small" />
      </IconButton>
      <Menu open={isOpen} anchorEl={() => button.current} onClose={() => setOpen(false)}>
        {entry(isActive ? 'Already the global theme' : 'Switch global theme to this', use, isActive || missing)}
        {entry('Edit in Designer', () => editInDesigner(id), missing)}
        <Divider />
        {entry('Rename…', () => rename(theme))}
        {entry('Duplicate', () => duplicateTheme(theme), missing)}
        {readOnly
          ? entry('Delete (built-in)', () => {}, true)
          : entry(removalWording(theme).label, () => removeTheme(theme), false, 'error.main')}
      </Menu>
    </Box>
  )
}

/** Every theme of the workspace, with what can be done to it. */
export function ManageThemesDialog({ onClose }: { onClose: () => void }) {
  const themes = useEditorStore((state) => state.themes)
  const activeThemeId = useEditorStore((state) => state.activeThemeId)
  const covers = useThemeCoverUrls(true)
  const [renamed, setRenamed] = useState<Theme | null>(null)
  return (
    <Dialog open onClose={onClose} maxWidth="md" fullWidth aria-labelledby="manage-themes-title">
      <DialogTitle id="manage-themes-title">Themes</DialogTitle>
      <DialogContent>
        {themes.length === 0 && (
          <Typography color="text.secondary">No themes yet. Save a design as a theme to get started.</Typography>
        )}
        <Box
          component="ul"
          sx={{ display: 'grid', gap: 2, m: 0, p: 0, gridTemplateColumns: 'repeat(auto-fill, minmax(190px, 1fr))' }}
        >
          {themes.map((theme) => (
            <ThemeTile
              key={theme.id}
              theme={theme}
              coverUrl={covers[theme.id]}
              isActive={theme.id === activeThemeId}
              rename={setRenamed}
            />
          ))}
        </Box>
      </DialogContent>
      <DialogActions>
        <Button onClick={() => themeDialogs.open({ kind: 'new' })}>New theme…</Button>
        <Box sx={{ flex: 1 }} />
        <Button color="inherit" onClick={onClose}>
          Close
        </Button>
      </DialogActions>
      {renamed && (
        <ThemeNameDialog
          title="Rename Theme"
          submitLabel="Rename"
          defaultValue={renamed.name}
          onClose={() => setRenamed(null)}
          onSubmit={(name) => get().renameTheme(renamed.id, name)}
        />
      )}
    </Dialog>
  )
}
