import Add from '@mui/icons-material/Add'
import CheckCircle from '@mui/icons-material/CheckCircle'
import EditOutlined from '@mui/icons-material/EditOutlined'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import CircularProgress from '@mui/material/CircularProgress'
import IconButton from '@mui/material/IconButton'
import Tooltip from '@mui/material/Tooltip'
import Typography from '@mui/material/Typography'
import { useEffect, useRef, type ReactNode } from 'react'
import { describeContents } from '../projects/cards/projectTexts.ts'
import { ProjectPicture } from '../projects/cards/ProjectPicture.tsx'
import { OriginChip } from '../services/projectFolder/library/OriginChip.tsx'
import type { ProjectSummary } from '../services/projectFolder/project/projectSummary.ts'
import type { Theme } from '../services/themes/themeRecords.ts'

const picture = { position: 'relative', aspectRatio: '16 / 9', display: 'grid', placeItems: 'center', width: '100%' }
const cover = { position: 'absolute', inset: 0, width: '100%', height: '100%', objectFit: 'cover' }
/** Cards begin to draw shortly before they are scrolled into view. */
const aheadPx = 200

interface CardProps {
  label: string
  isSelected: boolean
  onClick: () => void
  children: ReactNode
  id?: string
}
function Card({ label, isSelected, onClick, children, id }: CardProps) {
  return (
    <ButtonBase
      data-testid={id}
      aria-label={label}
      aria-pressed={isSelected}
      onClick={onClick}
      sx={{
        display: 'block',
        width: '100%',
        textAlign: 'left',
        overflow: 'hidden',
        bgcolor: 'var(--bg-elevated)',
        borderRadius: 'var(--radius-lg)',
        border: `1px solid ${isSelected ? 'var(--accent-main)' : 'var(--border-default)'}`,
        '&:hover': { borderColor: isSelected ? 'var(--accent-main)' : 'var(--border-strong)' },
        '&:focus-visible': { outline: '2px solid var(--accent-main)', outlineOffset: 1 },
      }}
    >
      {children}
      {isSelected && (
        <CheckCircle
          color="primary"
          sx={{ position: 'absolute', top: 6, right: 6, bgcolor: 'background.paper', borderRadius: '50%' }}
        />
      )}
    </ButtonBase>
  )
}
const Name = ({ name }: { name: string }) => (
  <Typography noWrap title={name} sx={{ px: 1.25, py: 0.75, fontWeight: 600 }}>
    {name}
  </Typography>
)

function useSeen(id: string, onVisible: ((id: string) => void) | undefined) {
  const element = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!onVisible || !element.current) return undefined
    const watch = new IntersectionObserver(
      (entries) => {
        if (!entries.some((entry) => entry.isIntersecting)) return
        watch.disconnect()
        onVisible(id)
      },
      { rootMargin: `${aheadPx}px` },
    )
    watch.observe(element.current)
    return () => watch.disconnect()
  }, [id, onVisible])
  return element
}

export interface ThemeChooserCardProps {
  theme: Theme
  coverUrl?: string | undefined
  previewUrl?: string | undefined
  previewLoading?: boolean
  isSelected: boolean
  /** What a click does; the theme's name when absent. */
  label?: string
  onClick: () => void
  onEdit?: ((themeId: string) => void) | undefined
  onVisible?: ((themeId: string) => void) | undefined
}
/** A theme as the user's own slide looks in it, else as its cover shows it. */
export function ThemeChooserCard({ theme, coverUrl, previewUrl, previewLoading, ...more }: ThemeChooserCardProps) {
  const { id, name } = theme
  const { isSelected, label = name, onClick, onEdit, onVisible } = more
  const element = useSeen(id, onVisible)
  const shown = previewUrl ?? coverUrl
  return (
    <Box ref={element} sx={{ position: 'relative', '&:hover .edit, .edit:focus-visible': { opacity: 1 } }}>
      <Card id={`theme-card-${id}`} label={label} isSelected={isSelected} onClick={onClick}>
        <Box sx={{ ...picture, bgcolor: '#111' }}>
          {shown ? (
            <Box component="img" src={shown} alt="" sx={cover} />
          ) : (
            <Typography variant="caption" color="text.secondary">
              {theme.missing ? 'Its folder is missing' : name}
            </Typography>
          )}
          {previewLoading && !previewUrl && <CircularProgress size={22} aria-label={`Drawing ${name}`} />}
          {previewUrl && coverUrl && (
            <Box
              component="img"
              src={coverUrl}
              alt=""
              title={`${name} — theme`}
              sx={{ position: 'absolute', left: 6, bottom: 6, width: 44, borderRadius: 0.5, boxShadow: 2 }}
            />
          )}
        </Box>
        <Name name={name} />
      </Card>
      {onEdit && (
        <Tooltip title="Edit in Designer">
          <IconButton
            className="edit"
            size="small"
            aria-label={`Edit ${name}`}
            onClick={() => onEdit(id)}
            sx={{ position: 'absolute', top: 6, left: 6, opacity: 0, color: '#fff', bgcolor: 'rgba(0, 0, 0, 0.6)' }}
          >
            <EditOutlined fontSize="small" />
          </IconButton>
        </Tooltip>
      )}
    </Box>
  )
}

export const NewThemeCard = ({ onClick }: { onClick: () => void }) => (
  <ButtonBase
    aria-label="New theme"
    onClick={onClick}
    sx={{
      minHeight: 120,
      flexDirection: 'column',
      gap: 0.5,
      color: 'text.secondary',
      border: '1px dashed var(--border-strong)',
      borderRadius: 'var(--radius-lg)',
      '&:hover': { color: 'text.primary', borderColor: 'var(--accent-main)' },
      '&:focus-visible': { outline: '2px solid var(--accent-main)' },
    }}
  >
    <Add />
    New theme
  </ButtonBase>
)

interface ProjectCardProps {
  project: ProjectSummary
  isSelected: boolean
  onClick: () => void
}
export function ProjectCard({ project, isSelected, onClick }: ProjectCardProps) {
  const { name, origin, sharedLabel, available } = project
  return (
    <Card label={name} isSelected={isSelected} onClick={onClick}>
      <ProjectPicture project={project} />
      <Name name={name} />
      <Box sx={{ px: 1.25, pb: 1, mt: -0.5 }}>
        <Typography noWrap variant="caption" component="p" color="text.secondary">
          {describeContents(project) || 'Empty'}
        </Typography>
        <OriginChip dense {...{ origin, sharedLabel, available }} />
      </Box>
    </Card>
  )
}
