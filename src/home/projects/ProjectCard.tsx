import MoreVert from '@mui/icons-material/MoreVert'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Chip from '@mui/material/Chip'
import IconButton from '@mui/material/IconButton'
import InputBase from '@mui/material/InputBase'
import Tooltip from '@mui/material/Tooltip'
import Typography from '@mui/material/Typography'
import { useRef, useState, type KeyboardEvent } from 'react'
import { describeContents, describeTime } from '../../projects/cards/projectTexts.ts'
import { OptionsMenu, type MenuOption } from '../../ui/menus/OptionsMenu.tsx'
import { ProjectPicture } from '../../projects/cards/ProjectPicture.tsx'
import { ConflictedCopyBadge } from '../../services/projectFolder/library/ConflictedCopyBadge.tsx'
import { OriginChip } from '../../services/projectFolder/library/OriginChip.tsx'
import type { ProjectSummary } from '../../services/projectFolder/project/projectSummary.ts'

/** Each action that is given adds its entry to the card's menu. */
interface ProjectActions {
  onOpenProject: (project: ProjectSummary) => unknown
  onRenameProject?: (project: ProjectSummary, name: string) => unknown
  onShowInFinder?: (project: ProjectSummary) => unknown
  onUseAsTheme?: (project: ProjectSummary) => unknown
  onDeleteProject?: (project: ProjectSummary) => unknown
}

function NameField({ name, end }: { name: string; end: (name: string | null) => void }) {
  // Leaving the field after Enter or Escape must not answer a second time.
  const isDone = useRef(false)
  const finish = (text: string | null) => {
    if (isDone.current) return
    isDone.current = true
    const next = text?.trim()
    end(next && next !== name ? next : null)
  }
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    event.stopPropagation()
    if (event.key === 'Enter') finish(event.currentTarget.value)
    if (event.key === 'Escape') finish(null)
  }
  return (
    <InputBase
      autoFocus
      fullWidth
      defaultValue={name}
      onFocus={(event) => event.target.select()}
      onBlur={(event) => finish(event.target.value)}
      inputProps={{ 'aria-label': 'Project name', onKeyDown }}
      sx={{ px: 0.5, mx: -0.5, bgcolor: 'var(--bg-elevated)', borderRadius: 1 }}
    />
  )
}

/** One project, to be opened with a click. */
export function ProjectCard({
  project,
  isCurrent,
  ...actions
}: ProjectActions & { project: ProjectSummary; isCurrent: boolean }) {
  const { name, available, origin, sharedLabel, readOnly, conflicts } = project
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const [isRenaming, setIsRenaming] = useState(false)
  const { onOpenProject, onRenameProject, onShowInFinder, onUseAsTheme, onDeleteProject } = actions
  const entries: MenuOption[] = [
    ...(onRenameProject ? [{ label: 'Rename', act: () => setIsRenaming(true) }] : []),
    ...(onShowInFinder ? [{ label: 'Show in folder', act: () => onShowInFinder(project) }] : []),
    ...(onUseAsTheme ? [{ label: 'Use as theme', act: () => onUseAsTheme(project) }] : []),
    ...(onDeleteProject
      ? [
          {
            label: isCurrent ? 'Cannot delete current project' : 'Delete',
            act: () => onDeleteProject(project),
            isRisky: true,
            isDisabled: isCurrent,
          },
        ]
      : []),
  ]
  const endRenaming = (next: string | null) => {
    setIsRenaming(false)
    if (next) onRenameProject?.(project, next)
  }
  const options = useRef<HTMLButtonElement>(null)
  const openMenu = () => !isRenaming && entries.length > 0 && setAnchor(options.current)
  return (
    <Box
      component="li"
      onContextMenu={(event) => {
        event.preventDefault()
        openMenu()
      }}
      sx={{
        position: 'relative',
        listStyle: 'none',
        overflow: 'hidden',
        opacity: available === false ? 0.6 : 1,
        bgcolor: 'var(--bg-paper)',
        border: `1px solid var(${isCurrent ? '--accent-main' : '--border-default'})`,
        borderRadius: 'var(--radius-lg)',
        '&:hover': { bgcolor: 'var(--bg-elevated)' },
      }}
    >
      <ButtonBase
        aria-label={`Open ${name}`}
        disabled={isRenaming}
        onClick={() => onOpenProject(project)}
        sx={{ display: 'block', width: '100%', '&:focus-visible': { p: '2px', bgcolor: 'var(--accent-main)' } }}
      >
        <ProjectPicture project={project} />
      </ButtonBase>
      {isCurrent && (
        <Chip
          size="small"
          color="primary"
          label="Current"
          sx={{ position: 'absolute', top: 8, left: 8, pointerEvents: 'none' }}
        />
      )}
      <Box onClick={() => !isRenaming && onOpenProject(project)} sx={{ px: 1.5, py: 1, cursor: 'pointer' }}>
        {isRenaming ? (
          <NameField name={name} end={endRenaming} />
        ) : (
          <Typography noWrap title={name} sx={{ fontWeight: 600 }}>
            {name}
          </Typography>
        )}
        <Typography noWrap variant="caption" component="p" color="text.secondary">
          {[describeContents(project), describeTime(project)].filter(Boolean).join(' · ')}
        </Typography>
        {(origin === 'shared' || Boolean(conflicts?.length)) && (
          <Box
            onClick={(event) => event.stopPropagation()}
            sx={{ display: 'flex', flexWrap: 'wrap', gap: 0.5, mt: 0.5 }}
          >
            <OriginChip dense {...{ origin, sharedLabel, available, readOnly }} />
            <ConflictedCopyBadge dense conflicts={conflicts} />
          </Box>
        )}
      </Box>
      {entries.length > 0 && (
        <Tooltip title="Project options">
          <IconButton
            ref={options}
            size="small"
            aria-label={`Project options of ${name}`}
            aria-haspopup="menu"
            onClick={openMenu}
            sx={{ position: 'absolute', top: 6, right: 6, color: '#fff', bgcolor: 'rgba(0, 0, 0, 0.55)' }}
          >
            <MoreVert fontSize="small" />
          </IconButton>
        </Tooltip>
      )}
      <OptionsMenu entries={entries} anchor={anchor} close={() => setAnchor(null)} />
    </Box>
  )
}
