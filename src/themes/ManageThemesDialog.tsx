import MoreVert from '@mui/icons-material/MoreVert'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Chip from '@mui/material/Chip'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import IconButton from '@mui/material/IconButton'
import Typography from '@mui/material/Typography'
import { useRef, useState } from 'react'
import { OptionsMenu, type MenuOption } from '../app/index.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import type { Theme } from '../services/themes/themeRecords.ts'
import { ThemeChooserCard } from './ChooserCards.tsx'
import { GroupTemplatesDialog } from './GroupTemplatesDialog.tsx'
import { duplicateTheme, editInDesigner, removalWording, removeTheme } from './themeActions.ts'
import { hasEditableStyle, themeDialogs } from './themeDialogs.ts'
import { ThemeCoverPicker } from './ThemeCoverPicker.tsx'
import { ThemeNameDialog } from './ThemeNameDialog.tsx'
import { useThemeCoverUrls } from './useThemeCoverUrls.ts'

const get = useEditorStore.getState

interface TileProps {
  theme: Theme
  coverUrl: string | undefined
  isActive: boolean
  rename: (theme: Theme) => void
  chooseCover: (theme: Theme) => void
  bindGroups: (theme: Theme) => void
}
function ThemeTile({ theme, coverUrl, isActive, rename, chooseCover, bindGroups }: TileProps) {
  const { id, name, readOnly, missing } = theme
  const button = useRef<HTMLButtonElement>(null)
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const openMenu = () => setAnchor(button.current)
  const use = () => get().setActiveTheme(id)
  const entries: MenuOption[] = [
    {
      label: isActive ? 'Already the global theme' : 'Switch global theme to this',
      act: use,
      isDisabled: isActive || missing,
    },
    {
      label: 'Colors and fonts…',
      act: () => themeDialogs.open({ kind: 'style', themeId: id }),
      isDisabled: !hasEditableStyle(theme),
    },
    { label: 'Edit in Designer', act: () => editInDesigner(id), isDisabled: missing },
    { label: 'Rename…', act: () => rename(theme) },
    { label: 'Featured image…', act: () => chooseCover(theme), isDisabled: missing },
    { label: 'Group templates…', act: () => bindGroups(theme), isDisabled: missing },
    { label: 'Duplicate', act: () => duplicateTheme(theme), isDisabled: missing },
    readOnly
      ? { label: 'Delete (built-in)', act: () => {}, isDisabled: true }
      : { label: removalWording(theme).label, act: () => removeTheme(theme), isRisky: true },
  ]
  return (
    <Box
      component="li"
      onContextMenu={(event) => {
        event.preventDefault()
        openMenu()
      }}
      sx={{ position: 'relative', listStyle: 'none' }}
    >
      <ThemeChooserCard
        theme={theme}
        coverUrl={coverUrl}
        isSelected={false}
        label={missing ? name : isActive ? `Edit ${name} in Designer` : `Switch global theme to ${name}`}
        onClick={() => (missing ? openMenu() : isActive ? void editInDesigner(id) : use())}
      />
      {isActive && <Chip size="small" color="primary" label="Active" sx={{ position: 'absolute', top: 6, left: 6 }} />}
      <IconButton
        ref={button}
        size="small"
        aria-label={`Options of ${name}`}
        aria-haspopup="menu"
        onClick={openMenu}
        sx={{ position: 'absolute', top: 6, right: 6, color: '#fff', bgcolor: 'rgba(0, 0, 0, 0.6)' }}
      >
        <MoreVert fontSize="small" />
      </IconButton>
      <OptionsMenu entries={entries} anchor={anchor} close={() => setAnchor(null)} />
    </Box>
  )
}

/** Every theme of the workspace, with what can be done to it. */
export function ManageThemesDialog({ onClose }: { onClose: () => void }) {
  const themes = useEditorStore((state) => state.themes)
  const activeThemeId = useEditorStore((state) => state.activeThemeId)
  const covers = useThemeCoverUrls(true)
  const [renamed, setRenamed] = useState<Theme | null>(null)
  const [grouped, setGrouped] = useState<Theme | null>(null)
  const [pictured, setPictured] = useState<Theme | null>(null)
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
              chooseCover={setPictured}
              bindGroups={setGrouped}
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
      {grouped && <GroupTemplatesDialog themeId={grouped.id} onClose={() => setGrouped(null)} />}
      {pictured && <ThemeCoverPicker theme={pictured} onClose={() => setPictured(null)} />}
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
