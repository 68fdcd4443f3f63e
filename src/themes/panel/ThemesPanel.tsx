import Close from '@mui/icons-material/Close'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import IconButton from '@mui/material/IconButton'
import Tab from '@mui/material/Tab'
import Tabs from '@mui/material/Tabs'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useEffect, useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { OptionsMenu } from '../../ui/menus/OptionsMenu.tsx'
import { openBrandKit } from '../../ui/requests/panelRequests.ts'
import { refreshOrTell } from '../themeActions.ts'
import { themeDialogs } from '../themeDialogs.ts'
import { useThemeCoverUrls } from '../useThemeCoverUrls.ts'
import { ThemeSearchResults, ThemesPanelTabBody, type ThemesPanelTab } from './lists.tsx'
import { themesPanel, useThemesPanel } from './panelState.ts'
import { SaveAsThemePanel } from './SaveAsThemePanel.tsx'
import { useThemeContentPreviews } from './useThemeContentPreviews.ts'

const tabs = [
  ['themes', 'Themes'],
  ['my-projects', 'Projects'],
  ['library', 'Downloads'],
] as const
const newEntries = [
  { label: 'New Theme', act: () => themeDialogs.open({ kind: 'new' }) },
  { label: 'Brands…', act: openBrandKit },
]

function Header({ title, onClose }: { title: string; onClose: () => void }) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  return (
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 0.5, pl: 1.5, pr: 0.5, py: 0.75 }}>
      <Typography component="h2" sx={{ flex: 1, fontWeight: 600 }}>
        {title}
      </Typography>
      <Button size="small" aria-haspopup="menu" onClick={(event) => setAnchor(event.currentTarget)}>
        New…
      </Button>
      <IconButton size="small" aria-label="Close themes" onClick={onClose}>
        <Close fontSize="small" />
      </IconButton>
      <OptionsMenu entries={newEntries} anchor={anchor} close={() => setAnchor(null)} />
    </Box>
  )
}

/** Every theme with its templates, and the projects that could become one. */
export default function ThemesPanel({ onClose }: { onClose: () => void }) {
  const isDocument = useEditorStore((state) => state.editorMode === 'document')
  const activeSlideId = useEditorStore((state) => state.activeSlideId)
  const shownSlideId = useEditorStore((state) => state.activeSlideId ?? state.slides[0]?.id ?? null)
  const savedSlideIds = useThemesPanel((state) => state.savedSlideIds)
  const [tab, setTab] = useState<ThemesPanelTab>('themes')
  const [search, setSearch] = useState('')
  const pictures = {
    covers: useThemeCoverUrls(true),
    previews: useThemeContentPreviews(isDocument ? null : shownSlideId),
  }
  useEffect(refreshOrTell, [])
  const query = search.trim()
  return (
    <Box component="aside" aria-label="Themes" sx={{ height: '100%', display: 'flex', flexDirection: 'column' }}>
      <Header title={isDocument ? 'Theme for new slides' : 'Themes'} onClose={onClose} />
      {savedSlideIds ? (
        <SaveAsThemePanel key={savedSlideIds.join()} slideIds={savedSlideIds} onClose={themesPanel.endSaving} />
      ) : (
        <>
          <TextField
            size="small"
            placeholder="Search themes, projects, library…"
            value={search}
            onChange={(event) => setSearch(event.target.value)}
            slotProps={{ htmlInput: { 'aria-label': 'Search themes', type: 'search' } }}
            sx={{ mx: 1.5 }}
          />
          {!query && (
            <Tabs
              variant="fullWidth"
              value={tab}
              onChange={(_event, next: ThemesPanelTab) => setTab(next)}
              aria-label="What to list"
              sx={{ flexShrink: 0 }}
            >
              {tabs.map(([id, label]) => (
                <Tab key={id} value={id} label={label} />
              ))}
            </Tabs>
          )}
          <Box
            sx={{
              flex: 1,
              minHeight: 0,
              overflowY: 'auto',
              p: 1.5,
              display: 'grid',
              gridTemplateColumns: '100%',
              gridAutoRows: 'max-content',
              gap: 1,
            }}
          >
            {query ? (
              <ThemeSearchResults query={query} {...pictures} />
            ) : (
              <ThemesPanelTabBody tab={tab} {...pictures} />
            )}
          </Box>
          {!isDocument && (
            <Button
              variant="outlined"
              disabled={!activeSlideId}
              onClick={() => themesPanel.saveAsTheme([activeSlideId!])}
              sx={{ m: 1.5, mt: 1 }}
            >
              Save current design as theme
            </Button>
          )}
        </>
      )}
    </Box>
  )
}
