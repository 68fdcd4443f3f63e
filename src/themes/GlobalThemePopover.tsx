import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import Popover from '@mui/material/Popover'
import Typography from '@mui/material/Typography'
import { useEffect } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { reThemeTarget } from '../projects/files/reThemeTarget.ts'
import { stylesSlides, type Theme } from '../services/themes/themeRecords.ts'
import { themesPanel } from './panel/panelState.ts'
import {
  duplicateTheme,
  editThemeInDesigner,
  openThemeDialog,
  refreshOrTell,
  removeTheme,
  told,
} from './themeActions.ts'
import { ThemeTile, type ThemeTileActions } from './ThemeTile.tsx'
import { useThemeCoverUrls } from './useThemeCoverUrls.ts'

const get = useEditorStore.getState
const withTheme = (act: (theme: Theme) => unknown) => (themeId: string) => {
  const theme = get().getThemeById(themeId)
  if (theme) void act(theme)
}
const browseLook = {
  minHeight: 96,
  color: 'text.secondary',
  border: '1px dashed var(--border-strong)',
  borderRadius: 'var(--radius-lg)',
}

export default function GlobalThemePopover({ anchor, close }: { anchor: HTMLElement; close: () => void }) {
  const themes = useEditorStore((state) => state.themes)
  const active = useEditorStore((state) => state.getActiveTheme())
  const target = useEditorStore(useShallow(reThemeTarget))
  const covers = useThemeCoverUrls(true)
  useEffect(refreshOrTell, [])
  const reason = target?.disabledReason
  const closing = (act: () => unknown) => () => {
    close()
    void act()
  }
  const apply = closing(() =>
    told('The theme could not be applied.', () =>
      target
        ? get().applyThemeToPresentationFile(target.fileId, { confirm: true })
        : get().requestThemeApplyToFile({ confirm: true }),
    ).catch(() => {}),
  )
  const actions: ThemeTileActions = {
    onSetDefault: (themeId) => get().setActiveTheme(themeId),
    onApply(themeId) {
      get().setActiveTheme(themeId)
      apply()
    },
    onEdit: (themeId) => closing(() => editThemeInDesigner(themeId))(),
    onDuplicate: withTheme(duplicateTheme),
    onDelete: withTheme(removeTheme),
  }
  const tile = (theme: Theme) => (
    <ThemeTile
      key={theme.id}
      theme={theme}
      cover={covers[theme.id]}
      hero={theme === active}
      actions={actions}
      presentationName={target?.name}
      presentationDisabledReason={reason}
    />
  )
  const others = themes.filter((theme) => theme !== active && stylesSlides(theme))
  return (
    <Popover
      open
      anchorEl={anchor}
      onClose={close}
      anchorOrigin={{ vertical: 'bottom', horizontal: 'right' }}
      transformOrigin={{ vertical: 'top', horizontal: 'right' }}
      slotProps={{
        paper: {
          role: 'dialog',
          'aria-label': 'Global theme',
          sx: { width: 340, maxHeight: 'calc(100vh - 96px)', display: 'flex', flexDirection: 'column' },
        },
      }}
    >
      <Box sx={{ px: 2, py: 1.25, display: 'flex', alignItems: 'baseline', gap: 1 }}>
        <Typography sx={{ fontWeight: 600 }}>Global theme</Typography>
        <Typography variant="caption" color="textSecondary">
          default style for new content
        </Typography>
      </Box>
      <Box sx={{ px: 2, py: 0.5, minHeight: 0, overflowY: 'auto' }}>
        {active && tile(active)}
        {others.length > 0 && (
          <Typography variant="caption" component="p" color="textSecondary" sx={{ mt: 1.5 }}>
            Switch global theme to
          </Typography>
        )}
        <Box sx={{ my: 1, display: 'grid', gridTemplateColumns: '1fr 1fr', gap: 1 }}>
          {others.map(tile)}
          <ButtonBase aria-label="Browse all themes" onClick={closing(themesPanel.open)} sx={browseLook}>
            Browse all
          </ButtonBase>
        </Box>
      </Box>
      <Box
        sx={{
          p: 2,
          pt: 1.5,
          display: 'grid',
          gridTemplateColumns: '1fr 1fr',
          gap: 1,
          borderTop: '1px solid var(--border-default)',
        }}
      >
        <Box title={reason} sx={{ gridColumn: '1 / -1' }}>
          <Button fullWidth variant="contained" disabled={!active || reason !== undefined} onClick={apply}>
            {`Apply ${active?.name ?? 'Theme'} to ${target?.name ?? 'this design'}`}
          </Button>
          <Typography variant="caption" component="p" color="textSecondary" sx={{ mt: 0.5 }}>
            {reason ??
              `Re-styles every slide in ${target ? 'this presentation' : 'the open design'}. ${navigator.platform.startsWith('Mac') ? 'Cmd' : 'Ctrl'}-Z undoes it.`}
          </Typography>
        </Box>
        <Button variant="outlined" onClick={closing(() => openThemeDialog({ kind: 'style' }))}>
          New
        </Button>
        <Button variant="outlined" onClick={closing(() => themesPanel.saveAsTheme())}>
          Save as theme
        </Button>
      </Box>
    </Popover>
  )
}
