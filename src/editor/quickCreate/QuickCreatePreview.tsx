import ChevronLeft from '@mui/icons-material/ChevronLeft'
import ChevronRight from '@mui/icons-material/ChevronRight'
import Box from '@mui/material/Box'
import IconButton from '@mui/material/IconButton'
import MenuItem from '@mui/material/MenuItem'
import Select from '@mui/material/Select'
import Typography from '@mui/material/Typography'
import { useRef, useState } from 'react'
import { FormatShape } from '../../ui/formats/FormatShape.tsx'
import { hasContent, type QuickCreateSubmission } from '../../content/quickCreate/submission.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { findTemplateVariant, type TemplateSlide } from '../../layers/templates/lendTemplate.ts'
import { getCanvasFormat } from '../../model/canvasFormats.ts'
import { getVariantKey } from '../../model/variantKeys.ts'
import { PreviewStage } from './PreviewStage.tsx'
import { useLayeredTile, usePouredSlides, useSlidePicture } from './usePreviews.ts'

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

/** Drawing the exact picture would hold up the pieces on their way. */
const settleMs = 420

/** The slides that will be made, one at a time. */
export function QuickCreatePreview({ submission }: { submission: QuickCreateSubmission }) {
  const { formatIds } = submission
  const [chosenFormat, setChosenFormat] = useState('')
  const [drawnFormat, setDrawnFormat] = useState('')
  const settling = useRef<ReturnType<typeof setTimeout>>(undefined)
  const [wanted, setIndex] = useState(0)
  const stillThere = (id: string) => (formatIds.includes(id) ? id : formatIds[0]!)
  const [formatId, drawnId] = [stillThere(chosenFormat), stillThere(drawnFormat)]
  const poured = usePouredSlides(submission, drawnId)
  const slides = poured.answer?.slides ?? []
  const index = Math.max(0, Math.min(wanted, slides.length - 1))
  const picture = useSlidePicture(poured.answer, index, 960)
  const isRendering = drawnId !== formatId || poured.isPending || picture.isPending
  const tile = useLayeredTile(submission, index, !isRendering)
  const format = useEditorStore((state) => getCanvasFormat(formatId, state.availableFormats))
  const chooseFormat = (id: string) => {
    setChosenFormat(id)
    clearTimeout(settling.current)
    settling.current = setTimeout(setDrawnFormat, tile ? settleMs : 0, id)
  }
  const isSample = !poured.asked || !hasContent(poured.asked)
  const name = slides[index]?.name
  return (
    <Box component="section" aria-label="Preview" aria-busy={isRendering}>
      <PreviewStage
        tile={tile}
        formatId={formatId}
        imageSrc={picture.answer}
        size={format ?? { width: 16, height: 9 }}
        isRendering={isRendering}
        isFaded={isSample}
      />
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
            onChange={chooseFormat}
            template={poured.answer?.templateSlide}
          />
        )}
      </Box>
    </Box>
  )
}
