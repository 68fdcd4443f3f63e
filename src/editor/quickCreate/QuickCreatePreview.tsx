import ChevronLeft from '@mui/icons-material/ChevronLeft'
import ChevronRight from '@mui/icons-material/ChevronRight'
import ImageOutlined from '@mui/icons-material/ImageOutlined'
import Box from '@mui/material/Box'
import CircularProgress from '@mui/material/CircularProgress'
import IconButton from '@mui/material/IconButton'
import MenuItem from '@mui/material/MenuItem'
import Select from '@mui/material/Select'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { FormatShape } from '../../app/index.ts'
import { hasContent, type QuickCreateSubmission } from '../../content/quickCreate/submission.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { findTemplateVariant, type TemplateSlide } from '../../layers/templates/lendTemplate.ts'
import { getCanvasFormat } from '../../services/projectFolder/model/canvasFormats.ts'
import { getVariantKey } from '../../services/projectFolder/model/variantKeys.ts'
import { usePouredSlides, useSlidePicture } from './usePreviews.ts'

function fallbackNote(template: TemplateSlide | null | undefined, formatId: string): string | null {
  if (!template || findTemplateVariant(template, getVariantKey('en', formatId, 'main'))) return null
  return formatId === 'stage' ? 'mirrors Presentation' : 'from Presentation'
}

interface SwitcherProps {
  formatIds: readonly string[]
  value: string
  onChange: (formatId: string) => void
  template: TemplateSlide | null | undefined
}
function QuickCreateFormatSwitcher({ formatIds, value, onChange, template }: SwitcherProps) {
  const own = useEditorStore((state) => state.availableFormats)
  const labelOf = (id: string) => getCanvasFormat(id, own)?.label ?? 'Format'
  return (
    <Select
      size="small"
      value={value}
      renderValue={labelOf}
      onChange={(event) => onChange(event.target.value)}
      inputProps={{ 'aria-label': 'Format of the preview' }}
    >
      {formatIds.map((id) => (
        <MenuItem key={id} value={id} sx={{ gap: 1, minWidth: 220 }}>
          <FormatShape format={getCanvasFormat(id, own) ?? { width: 16, height: 9 }} />
          {labelOf(id)}
          {fallbackNote(template, id) && (
            <Typography variant="caption" color="textSecondary">{`(${fallbackNote(template, id)})`}</Typography>
          )}
        </MenuItem>
      ))}
    </Select>
  )
}

const frameLook = {
  position: 'relative',
  aspectRatio: '16 / 9',
  display: 'grid',
  placeItems: 'center',
  bgcolor: '#050506',
  border: 1,
  borderColor: 'divider',
  borderRadius: 1,
  overflow: 'hidden',
}
const pictureLook = { position: 'absolute', inset: 0, width: '100%', height: '100%', objectFit: 'contain' }

/** The slides that will be made, one at a time. */
export function QuickCreatePreview({ submission }: { submission: QuickCreateSubmission }) {
  const { formatIds } = submission
  const [chosenFormat, setFormat] = useState('')
  const [wanted, setIndex] = useState(0)
  const formatId = formatIds.includes(chosenFormat) ? chosenFormat : formatIds[0]!
  const poured = usePouredSlides(submission, formatId)
  const slides = poured.answer?.slides ?? []
  const index = Math.max(0, Math.min(wanted, slides.length - 1))
  const picture = useSlidePicture(poured.answer, index, 960)
  const isSample = !poured.asked || !hasContent(poured.asked)
  const name = slides[index]?.name
  return (
    <Box component="section" aria-label="Preview" aria-busy={poured.isPending || picture.isPending}>
      <Box sx={frameLook}>
        {picture.answer && (
          <Box
            component="img"
            src={picture.answer}
            alt="Slide preview"
            sx={pictureLook}
            style={{ opacity: isSample ? 0.45 : 1 }}
          />
        )}
        {!picture.answer &&
          (poured.isPending || picture.isPending ? (
            <CircularProgress size={22} aria-label="Rendering…" />
          ) : (
            <ImageOutlined color="disabled" />
          ))}
      </Box>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 0.5, mt: 1, minHeight: 40 }}>
        <IconButton size="small" aria-label="Previous slide" disabled={index === 0} onClick={() => setIndex(index - 1)}>
          <ChevronLeft />
        </IconButton>
        <IconButton
          size="small"
          aria-label="Next slide"
          disabled={index >= slides.length - 1}
          onClick={() => setIndex(index + 1)}
        >
          <ChevronRight />
        </IconButton>
        <Typography role="status" variant="body2" noWrap sx={{ flex: 1, color: 'text.secondary' }}>
          {isSample || !name ? 'Your words will show here.' : `${index + 1} / ${slides.length} · ${name}`}
        </Typography>
        {formatIds.length > 1 && (
          <QuickCreateFormatSwitcher
            formatIds={formatIds}
            value={formatId}
            onChange={setFormat}
            template={poured.answer?.templateSlide}
          />
        )}
      </Box>
    </Box>
  )
}
