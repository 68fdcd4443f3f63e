import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import type { Credit } from '../../../../content/credits.ts'
import type { HeskSlide } from '../../../../services/projectFolder/model/records.ts'
import { caption } from '../controls.tsx'

export function SlideCreditsDialog({ slide, onClose }: { slide: HeskSlide; onClose: () => void }) {
  const credits = (slide.credits ?? []) as Credit[]
  return (
    <Dialog
      open
      onClose={onClose}
      maxWidth="xs"
      fullWidth
      data-testid="slide-credits-dialog"
      aria-labelledby="credits-title"
    >
      <DialogTitle id="credits-title">
        Credits
        <Box sx={{ ...caption, fontWeight: 400 }}>{slide.name}</Box>
      </DialogTitle>
      <DialogContent
        data-testid="control-slide-credits"
        sx={{ display: 'grid', gap: 1.5, fontSize: 13, userSelect: 'text' }}
      >
        {credits.map(({ title, holder, notice, required }, index) => (
          <div key={index}>
            {[title, holder].filter(Boolean).join(' · ')}
            <Box sx={caption}>
              {[notice, required && 'Its licence asks that this is shown.'].filter(Boolean).join(' ')}
            </Box>
          </div>
        ))}
        {!credits.length && 'Not known for this slide.'}
      </DialogContent>
      <DialogActions>
        <Button onClick={onClose}>Close</Button>
      </DialogActions>
    </Dialog>
  )
}
