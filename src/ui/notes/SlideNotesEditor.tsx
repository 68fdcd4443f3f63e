import Box from '@mui/material/Box'
import ToggleButton from '@mui/material/ToggleButton'
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup'
import Typography from '@mui/material/Typography'
import { lazy, Suspense, useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { designTokens } from '../theme/tokens.ts'

const { border, bg, radius, text, typography, accent } = designTokens

export const commitSlideNotes = (slideId: string, notes: string): void =>
  useEditorStore.getState().updateSlide(slideId, { notes })

/** With the Markdown library, which an editor without notes does without. */
const NotesPreview = lazy(async () => {
  const { renderMarkdown } = await import('./markdown.ts')
  return {
    default: ({ notes }: { notes: string }) => (
      <Box
        sx={{
          fontSize: typography.size.lg,
          lineHeight: 1.5,
          '& > :first-of-type': { mt: 0 },
          overflowWrap: 'anywhere',
        }}
        dangerouslySetInnerHTML={{ __html: renderMarkdown(notes) }}
      />
    ),
  }
})

interface Props {
  /** Markdown. */
  value: string
  /** With every change: leaving the slide in the middle of a word loses nothing. */
  onCommit: (notes: string) => void
  readOnly?: boolean
  rows?: number
  fillHeight?: boolean
}

function Preview({ value, fillHeight }: Pick<Props, 'value' | 'fillHeight'>) {
  return (
    <Box
      sx={{ ...(fillHeight && { flex: 1, minHeight: 0, overflowY: 'auto' }) }}
      tabIndex={0}
      role="region"
      aria-label="Notes"
    >
      {value.trim() ? (
        <Suspense fallback={null}>
          <NotesPreview notes={value} />
        </Suspense>
      ) : (
        <Typography sx={{ opacity: 0.5, fontSize: typography.size.lg }}>No notes yet.</Typography>
      )}
    </Box>
  )
}

const fieldStyle = {
  width: '100%',
  p: 1,
  resize: 'none',
  font: 'inherit',
  fontSize: typography.size.lg,
  lineHeight: 1.5,
  color: text.primary,
  backgroundColor: bg.default,
  border: `1px solid ${border.default}`,
  borderRadius: `${radius.sm}px`,
  '&:focus-visible': { outline: `2px solid ${accent.main}`, outlineOffset: -1 },
}

/** Presenter notes of a slide, to write and to read. */
export function SlideNotesEditor({ value, onCommit, readOnly = false, rows = 4, fillHeight = false }: Props) {
  const [view, setView] = useState<'edit' | 'preview'>('edit')
  const column = { display: 'flex', flexDirection: 'column', gap: 1, ...(fillHeight && { flex: 1, minHeight: 0 }) }
  if (readOnly)
    return (
      <Box sx={column}>
        <Preview value={value} fillHeight={fillHeight} />
      </Box>
    )
  return (
    <Box sx={column}>
      <ToggleButtonGroup
        exclusive
        fullWidth
        size="small"
        aria-label="View of the notes"
        value={view}
        onChange={(_event, next: 'edit' | 'preview' | null) => next && setView(next)}
      >
        <ToggleButton value="edit">Edit</ToggleButton>
        <ToggleButton value="preview">Preview</ToggleButton>
      </ToggleButtonGroup>
      {view === 'preview' ? (
        <Preview value={value} fillHeight={fillHeight} />
      ) : (
        <Box
          component="textarea"
          aria-label="Presenter notes"
          placeholder="Presenter notes (markdown)"
          rows={rows}
          value={value}
          onChange={(event) => onCommit((event.target as unknown as HTMLTextAreaElement).value)}
          sx={{ ...fieldStyle, ...(fillHeight && { flex: 1, minHeight: 0 }) }}
        />
      )}
    </Box>
  )
}
