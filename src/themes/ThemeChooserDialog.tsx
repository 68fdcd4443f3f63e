import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Tab from '@mui/material/Tab'
import Tabs from '@mui/material/Tabs'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useState, type ReactNode } from 'react'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { useLibraryProjects } from '../services/projectFolder/library/useLibraryProjects.ts'
import { stylesSlides, type Theme } from '../services/themes/themeRecords.ts'
import { DialogFrame } from '../ui/dialogs/DialogFrame.tsx'
import { NewThemeCard, ProjectCard, ThemeChooserCard } from './ChooserCards.tsx'
import { useThemeCoverUrls } from './useThemeCoverUrls.ts'
import { useThemePreviews, type RenderPreview } from './useThemePreviews.ts'

const tabs = [
  { id: 'themes', label: 'Themes' },
  { id: 'my-projects', label: 'My Projects' },
  { id: 'library', label: 'Library' },
] as const
type TabId = (typeof tabs)[number]['id']

export interface ThemeChooserProps {
  open: boolean
  /** A theme's id or a project's folder. */
  selectedProjectId: string | null
  onPick: (id: string) => void
  onClose: () => void
  /** Without the projects that could serve as one. */
  onlyThemes?: boolean
  /** Without the themes of masks and stage screens. */
  isForSlides?: boolean
  allowClear?: boolean
  clearLabel?: string
  clearHelp?: string
  onClear?: () => void
  onCreateNew?: () => void
  onEditTheme?: (themeId: string) => void
  /** A picture of the caller's content in a theme; null shows the theme's cover. The same function until it draws another. */
  renderPreview?: RenderPreview
  /** Another value draws all pictures anew. */
  previewKey?: string
}

const Grid = ({ children }: { children: ReactNode }) => (
  <Box sx={{ display: 'grid', gap: 1.5, gridTemplateColumns: 'repeat(auto-fill, minmax(160px, 1fr))' }}>{children}</Box>
)
const Nothing = ({ text }: { text: string }) => <Typography color="text.secondary">{text}</Typography>
const matching = <T extends { name: string }>(items: readonly T[], search: string): T[] =>
  items.filter(({ name }) => name.toLowerCase().includes(search.trim().toLowerCase()))

type ListProps = ThemeChooserProps & { search: string; pick: (id: string) => void }
function Themes({ search, pick, ...props }: ListProps) {
  const { open, selectedProjectId, onCreateNew, onEditTheme, renderPreview } = props
  const all = useEditorStore((state) => state.themes)
  const covers = useThemeCoverUrls(open)
  const { previews, onVisible } = useThemePreviews(all, selectedProjectId, renderPreview)
  const themes = matching(props.isForSlides ? all.filter(stylesSlides) : all, search)
  if (!themes.length && !onCreateNew) return <Nothing text="No themes found." />
  const card = (theme: Theme) => (
    <ThemeChooserCard
      key={theme.id}
      theme={theme}
      coverUrl={covers[theme.id]}
      previewUrl={previews[theme.id] ?? undefined}
      previewLoading={renderPreview !== undefined && !(theme.id in previews)}
      isSelected={theme.id === selectedProjectId}
      onClick={() => pick(theme.id)}
      onEdit={onEditTheme}
      onVisible={renderPreview && onVisible}
    />
  )
  return (
    <Grid>
      {onCreateNew && <NewThemeCard onClick={onCreateNew} />}
      {themes.map(card)}
    </Grid>
  )
}
function Projects({ search, pick, tab, selectedProjectId }: ListProps & { tab: TabId }) {
  const { projects, libraryProjects } = useLibraryProjects()
  const found = matching(tab === 'library' ? libraryProjects : projects, search)
  if (!found.length) return <Nothing text="No projects found." />
  return (
    <Grid>
      {found.map((project) => (
        <ProjectCard
          key={project.path}
          project={project}
          isSelected={project.path === selectedProjectId}
          onClick={() => pick(project.path)}
        />
      ))}
    </Grid>
  )
}

/** Picks a theme, or a project to be used as one. What the choice means is the caller's. */
export function ThemeChooserDialog(props: ThemeChooserProps) {
  const { open, onPick, onClose, allowClear, clearLabel = 'Use default theme', clearHelp, onClear } = props
  const [tab, setTab] = useState<TabId>('themes')
  const [search, setSearch] = useState('')
  const act = (choose: () => void) => () => {
    choose()
    onClose()
  }
  const list = { ...props, search, pick: (id: string) => act(() => onPick(id))() }
  return (
    <DialogFrame
      open={open}
      title="Choose theme"
      isBare
      onClose={onClose}
      maxWidth="sm"
      paperSx={{ height: 'min(520px, calc(100vh - 40px))', maxHeight: 'none', m: 2.5 }}
    >
      <Box sx={{ px: 3, display: 'flex', alignItems: 'center', gap: 2 }}>
        <Tabs
          value={tab}
          onChange={(_event, next: TabId) => setTab(next)}
          aria-label="Where to choose from"
          sx={{ flex: 1, visibility: props.onlyThemes ? 'hidden' : undefined }}
        >
          {tabs.map(({ id, label }) => (
            <Tab key={id} value={id} label={label} id={`theme-tab-${id}`} aria-controls="theme-tab-panel" />
          ))}
        </Tabs>
        <TextField
          size="small"
          placeholder="Search…"
          value={search}
          onChange={(event) => setSearch(event.target.value)}
          slotProps={{ htmlInput: { 'aria-label': 'Search', type: 'search' } }}
          sx={{ width: 170 }}
        />
      </Box>
      <Box
        id="theme-tab-panel"
        role="tabpanel"
        aria-labelledby={`theme-tab-${tab}`}
        sx={{ flex: 1, minHeight: 0, overflowY: 'auto', px: 3, py: 2 }}
      >
        {tab === 'themes' ? <Themes key={props.previewKey} {...list} /> : <Projects {...list} tab={tab} />}
      </Box>
      {allowClear && onClear && (
        <Box sx={{ px: 3, py: 1.5, borderTop: '1px solid var(--border-default)' }}>
          <Button onClick={act(onClear)}>{clearLabel}</Button>
          {clearHelp && (
            <Typography variant="caption" component="p" color="text.secondary">
              {clearHelp}
            </Typography>
          )}
        </Box>
      )}
    </DialogFrame>
  )
}
