import ChevronRight from '@mui/icons-material/ChevronRight'
import MoreVert from '@mui/icons-material/MoreVert'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import IconButton from '@mui/material/IconButton'
import Typography from '@mui/material/Typography'
import { Fragment, useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { ProjectPicture } from '../../projects/cards/ProjectPicture.tsx'
import { describeContents } from '../../projects/cards/projectTexts.ts'
import { toastService } from '../../services/app/toastService.ts'
import { OriginChip } from '../../services/projectFolder/library/OriginChip.tsx'
import { useLibraryProjects } from '../../services/projectFolder/library/useLibraryProjects.ts'
import type { ProjectSummary } from '../../services/projectFolder/project/projectSummary.ts'
import type { Theme } from '../../services/themes/themeRecords.ts'
import { OptionsMenu } from '../../ui/menus/OptionsMenu.tsx'
import { TemplatePicture, useTemplates } from '../TemplateTile.tsx'
import { themeOfProject, told } from '../themeActions.ts'
import { rowButtonLook, rowLook, ThemeCard, ThemePicture } from './ThemeCard.tsx'

export type ThemesPanelTab = 'themes' | 'my-projects' | 'library'
/** By theme. */
type Pictures = Record<'covers' | 'previews', Readonly<Record<string, string>>>

const Heading = ({ text }: { text: string }) => (
  <Typography variant="overline" component="h3" color="textSecondary" sx={{ lineHeight: 1.6 }}>
    {text}
  </Typography>
)
const Nothing = ({ text }: { text: string }) => <Typography color="textSecondary">{text}</Typography>

const pin = ({ path, name }: ProjectSummary) =>
  told('The project could not be pinned.', () => themeOfProject(path)).then(
    () => toastService.success(`"${name}" is now one of your themes`),
    () => {},
  )

function ProjectSlides({ path }: { path: string }) {
  const [source] = useState(() => ({ projectPath: path }) as Theme)
  const slides = useTemplates(source)
  return (
    <Box sx={{ display: 'grid', gridTemplateColumns: 'repeat(3, 1fr)', gap: 0.5, p: 1, pt: 0 }}>
      {slides?.slice(0, 12).map((slide) => (
        <TemplatePicture key={slide.id} template={slide} projectPath={path} />
      ))}
    </Box>
  )
}

function ProjectPinRow({ project }: { project: ProjectSummary }) {
  const { name, path, origin, sharedLabel, available } = project
  const isPinned = useEditorStore((state) => state.themes.some(({ projectPath }) => projectPath === path))
  const [isOpen, setOpen] = useState(false)
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  return (
    <Box sx={rowLook}>
      <Box sx={{ display: 'flex', alignItems: 'center', pr: 0.5 }}>
        <ButtonBase aria-expanded={isOpen} onClick={() => setOpen(!isOpen)} sx={rowButtonLook}>
          <ChevronRight fontSize="small" sx={{ rotate: isOpen ? '90deg' : '0deg' }} />
          <Box sx={{ width: 48, flexShrink: 0 }}>
            <ProjectPicture project={project} />
          </Box>
          <Box sx={{ minWidth: 0 }}>
            <Typography noWrap>{name}</Typography>
            <Typography noWrap variant="caption" component="p" color="textSecondary">
              {describeContents(project) || 'Empty'}
            </Typography>
          </Box>
        </ButtonBase>
        <OriginChip dense {...{ origin, sharedLabel, available }} />
        <IconButton
          size="small"
          data-testid="project-menu"
          aria-label={`Options of project ${name}`}
          aria-haspopup="menu"
          onClick={(event) => setAnchor(event.currentTarget)}
        >
          <MoreVert fontSize="small" />
        </IconButton>
      </Box>
      {isOpen && <ProjectSlides path={path} />}
      <OptionsMenu
        entries={[{ label: 'Pin to Themes', act: () => pin(project), isDisabled: isPinned || available === false }]}
        anchor={anchor}
        close={() => setAnchor(null)}
      />
    </Box>
  )
}

const projectRows = (projects: readonly ProjectSummary[]) =>
  projects.map((project) => <ProjectPinRow key={project.path} project={project} />)
const themeCards = (themes: readonly Theme[], { covers, previews }: Pictures) =>
  themes.map((theme) => <ThemeCard key={theme.id} theme={theme} picture={previews[theme.id] ?? covers[theme.id]} />)

export function ThemesPanelTabBody({ tab, ...pictures }: Pictures & { tab: ThemesPanelTab }) {
  const themes = useEditorStore((state) => state.themes)
  const current = useEditorStore((state) => state.getCreationTheme())
  const { projects, libraryProjects } = useLibraryProjects()
  if (tab !== 'themes') {
    const listed = tab === 'library' ? libraryProjects : projects
    return listed.length ? projectRows(listed) : <Nothing text="No projects in this location yet." />
  }
  const picture = current && (pictures.previews[current.id] ?? pictures.covers[current.id])
  return (
    <>
      <Heading text="Current theme" />
      {current && <ThemePicture url={picture ?? undefined} />}
      <Typography sx={{ mb: 0.5, fontWeight: 600 }}>{current?.name ?? 'No theme'}</Typography>
      {themes.length ? (
        themeCards(themes, pictures)
      ) : (
        <Nothing text="No themes yet. Save a design as a theme to get started." />
      )}
    </>
  )
}

export function ThemeSearchResults({ query, ...pictures }: Pictures & { query: string }) {
  const matching = <T extends { name: string }>(items: readonly T[]) =>
    items.filter(({ name }) => name.toLowerCase().includes(query.toLowerCase()))
  const themes = useEditorStore((state) => state.themes)
  const { projects, libraryProjects } = useLibraryProjects()
  const sections = Object.entries({
    Themes: themeCards(matching(themes), pictures),
    Projects: projectRows(matching(projects)),
    Downloads: projectRows(matching(libraryProjects)),
  }).filter(([, rows]) => rows.length)
  return (
    <Box data-testid="search-results" sx={{ display: 'contents' }}>
      {sections.map(([title, rows]) => (
        <Fragment key={title}>
          <Heading text={`${title} (${rows.length})`} />
          {rows}
        </Fragment>
      ))}
      {!sections.length && <Nothing text="No matches." />}
    </Box>
  )
}
