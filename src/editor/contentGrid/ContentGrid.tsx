import Add from '@mui/icons-material/Add'
import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import Typography from '@mui/material/Typography'
import { memo, useState } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { opensQuickCreate } from '../../content/quickCreate/slideTypes.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { findSlideGroup } from '../../services/projectFolder/library/slideGroups.ts'
import type { StoreSlide } from '../../services/projectFolder/model/records.ts'
import { openQuickCreate } from '../quickCreate/quickCreateState.ts'
import { listOpenSlides } from '../slides/fileSlides.ts'
import { cellsOfSlide, commitCell } from './rows.ts'
import { WordsField } from './WordsField.tsx'

const close = () => useEditorStore.getState().closeContentGrid()
const rowLook = {
  display: 'grid',
  gridTemplateColumns: '160px 1fr',
  gap: 1.5,
  py: 1.25,
  borderBottom: 1,
  borderColor: 'divider',
  contentVisibility: 'auto',
  containIntrinsicSize: 'auto 72px',
}

interface RowProps {
  fileId: string
  slide: StoreSlide
  number: number
  onResult: (error: string | null) => void
}
const Row = memo(function Row({ fileId, slide, number, onResult }: RowProps) {
  const cells = cellsOfSlide(slide)
  return (
    <Box role="group" aria-label={`Slide ${number}`} sx={rowLook}>
      <Typography
        variant="body2"
        sx={{ pl: 1, pt: 0.75, borderLeft: 3, overflowWrap: 'anywhere' }}
        style={{ borderColor: findSlideGroup(slide.groupId)?.displayColor ?? 'transparent' }}
      >
        {`${number} · ${slide.name}`}
      </Typography>
      <Box
        sx={{
          display: 'grid',
          gap: 1.5,
          gridTemplateColumns: 'repeat(auto-fit, minmax(220px, 1fr))',
          alignItems: 'start',
        }}
      >
        {cells.map((cell) => (
          <WordsField
            key={cell.layerId}
            label={cell.label}
            value={cell.text}
            onCommit={(text) => onResult(commitCell(fileId, slide.id, cell, text))}
          />
        ))}
        {!cells.length && (
          <Typography variant="body2" sx={{ pt: 0.75, color: 'text.secondary' }}>
            No words on this slide.
          </Typography>
        )}
      </Box>
    </Box>
  )
})

/** The words of all slides of the open file, to be read and corrected in one go. */
export function ContentGrid({ fileId }: { fileId: string }) {
  const slides = useEditorStore(useShallow(listOpenSlides))
  const [error, setError] = useState<string | null>(null)
  const lastRole = slides.at(-1)?.designRole ?? ''
  return (
    <Dialog open onClose={close} maxWidth="md" fullWidth aria-labelledby="content-grid">
      <DialogTitle id="content-grid">Content Grid</DialogTitle>
      <DialogContent dividers sx={{ py: 0 }}>
        {slides.map((slide, index) => (
          <Row key={slide.id} fileId={fileId} slide={slide} number={index + 1} onResult={setError} />
        ))}
      </DialogContent>
      {error && <Alert severity="error">{error}</Alert>}
      <DialogActions sx={{ pt: 1.5 }}>
        <Button
          startIcon={<Add />}
          sx={{ mr: 'auto' }}
          onClick={() =>
            openQuickCreate({ type: opensQuickCreate(lastRole) ? lastRole : 'generic', into: 'open-file' })
          }
        >
          Add rows…
        </Button>
        <Button variant="contained" onClick={close}>
          Done
        </Button>
      </DialogActions>
    </Dialog>
  )
}
