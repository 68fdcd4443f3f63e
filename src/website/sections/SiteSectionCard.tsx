import ArrowDownward from '@mui/icons-material/ArrowDownward'
import ArrowUpward from '@mui/icons-material/ArrowUpward'
import DeleteOutlined from '@mui/icons-material/DeleteOutlined'
import Box from '@mui/material/Box'
import IconButton from '@mui/material/IconButton'
import Typography from '@mui/material/Typography'
import type { StoreFile, StoreSlide } from '../../model/records.ts'
import { plainTextOf } from '../../services/document/documentScript.ts'
import { CommitTextField } from '../../ui/fields/CommitTextField.tsx'
import { paragraphsOf, type SiteSection } from '../sitePage.ts'
import { resolveReference, variantOfDesign } from './useProjectDesigns.ts'

export function describeSiteSection(section: SiteSection, slides: readonly StoreSlide[], files: readonly StoreFile[]) {
  if (section.kind === 'text') return { title: 'Text', subtitle: '' }
  if (section.kind === 'unknown') return { title: 'Unrecognized section', subtitle: 'Kept as-is' }
  const title = section.kind === 'design' ? 'Hero' : 'Repeater row'
  const found = resolveReference(section.ref, slides, files)
  if (found.state === 'missing') return { title, subtitle: `Missing slide (${section.ref.slideId})` }
  if (found.state === 'unloaded') return { title, subtitle: found.name }
  if (section.kind === 'design') return { title, subtitle: found.slide.name }
  const frame = variantOfDesign(found.slide)?.layers.find(({ id }) => id === section.ref.layerId)
  return { title, subtitle: frame?.name ?? `Missing frame (${section.ref.layerId})` }
}

const titleFields = {
  repeater: { label: 'Row title', placeholder: 'Row title on the published page (defaults to the frame or file name)' },
  text: { label: 'Section title', placeholder: 'Section title (optional)' },
}

interface Props {
  section: SiteSection
  slides: readonly StoreSlide[]
  files: readonly StoreFile[]
  isFirst: boolean
  isLast: boolean
  onMove: (by: -1 | 1) => void
  onRemove: () => void
  /** A field that is undefined is removed. */
  onEdit: (fields: Record<string, unknown>) => void
}
export function SiteSectionCard({ section, slides, files, isFirst, isLast, onMove, onRemove, onEdit }: Props) {
  const { title, subtitle } = describeSiteSection(section, slides, files)
  const icon = { fontSize: 16 }
  return (
    <Box
      role="group"
      aria-label={title}
      sx={{
        display: 'grid',
        gridTemplateColumns: 'minmax(0, 1fr)',
        gap: 1.25,
        p: 1,
        border: '1px solid var(--border-default)',
        borderRadius: 'var(--radius-md)',
      }}
    >
      <Box sx={{ display: 'flex', alignItems: 'center' }}>
        <Typography noWrap variant="body2" title={subtitle} sx={{ flex: 1, color: 'text.secondary' }}>
          <Box component="b" sx={{ mr: 0.75, color: 'text.primary' }}>
            {title}
          </Box>
          {subtitle}
        </Typography>
        <IconButton size="small" title="Move up" disabled={isFirst} onClick={() => onMove(-1)}>
          <ArrowUpward sx={icon} />
        </IconButton>
        <IconButton size="small" title="Move down" disabled={isLast} onClick={() => onMove(1)}>
          <ArrowDownward sx={icon} />
        </IconButton>
        <IconButton size="small" title="Remove" onClick={onRemove} sx={{ '&:hover': { color: 'error.main' } }}>
          <DeleteOutlined sx={icon} />
        </IconButton>
      </Box>
      {(section.kind === 'repeater' || section.kind === 'text') && (
        <CommitTextField
          {...titleFields[section.kind]}
          value={section.title ?? ''}
          onChange={(text) => onEdit({ title: text.trim() || undefined })}
        />
      )}
      {section.kind === 'text' && (
        <CommitTextField
          multiline
          rows={3}
          label="Paragraph"
          placeholder="Write the paragraph…"
          value={plainTextOf(section.content)}
          onChange={(text) => onEdit({ content: paragraphsOf(text) })}
        />
      )}
    </Box>
  )
}
