import MoreVert from '@mui/icons-material/MoreVert'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import IconButton from '@mui/material/IconButton'
import InputBase from '@mui/material/InputBase'
import Tooltip from '@mui/material/Tooltip'
import Typography from '@mui/material/Typography'
import { useRef, useState, type KeyboardEvent } from 'react'
import { ConflictedCopyBadge } from '../../../services/projectFolder/library/ConflictedCopyBadge.tsx'
import { OriginChip } from '../../../services/projectFolder/library/OriginChip.tsx'
import type { ProjectSummary } from '../../../services/projectFolder/project/projectSummary.ts'
import { OptionsMenu, type MenuOption } from './OptionsMenu.tsx'
import { ProjectPicture } from './ProjectPicture.tsx'
import { describeContents, describeTime } from './projectTexts.ts'

/** Each action that is given adds its entry to the card's menu. */
export interface ProjectActions {
  onOpen: (project: ProjectSummary) => void
  onRename?: (project: ProjectSummary, name: string) => void
  onShowInFinder?: (project: ProjectSummary) => void
  onDelete?: (project: ProjectSummary) => void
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
export function ProjectCard({ project, ...actions }: ProjectActions & { project: ProjectSummary }) {
  const { name, available, origin, sharedLabel, readOnly, conflicts } = project
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const [isRenaming, setIsRenaming] = useState(false)
  const { onOpen, onRename, onShowInFinder, onDelete } = actions
  const entries: MenuOption[] = [
    ...(onRename ? [{ label: 'Rename', act: () => setIsRenaming(true) }] : []),
    ...(onShowInFinder ? [{ label: 'Show in folder', act: () => onShowInFinder(project) }] : []),
    ...(onDelete ? [{ label: 'Delete', act: () => onDelete(project), isRisky: true }] : []),
  ]
  const endRenaming = (next: string | null) => {
    setIsRenaming(false)
    if (next) onRename?.(project, next)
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
        width: 217,
        listStyle: 'none',
        overflow: 'hidden',
        opacity: available === false ? 0.6 : 1,
        bgcolor: 'var(--bg-paper)',
        border: '1px solid var(--border-default)',
        borderRadius: 'var(--radius-lg)',
        '&:hover': { borderColor: 'var(--border-strong)' },
      }}
    >
      <ButtonBase
        aria-label={`Open ${name}`}
        disabled={isRenaming}
        onClick={() => onOpen(project)}
        sx={{ display: 'block', width: '100%', '&:focus-visible': { outline: '2px solid var(--accent-main)' } }}
      >
        <ProjectPicture project={project} />
      </ButtonBase>
      <Box sx={{ px: 1.5, py: 1 }}>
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
          <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 0.5, mt: 0.5 }}>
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
