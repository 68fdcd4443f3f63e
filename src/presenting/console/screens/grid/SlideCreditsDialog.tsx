import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import { CreditsList } from '../../../../app/index.ts'
import { rollUpCredits } from '../../../../content/credits.ts'
import type { HeskSlide } from '../../../../services/projectFolder/model/records.ts'
import { caption } from '../controls.tsx'

export function SlideCreditsDialog({ slide, onClose }: { slide: HeskSlide; onClose: () => void }) {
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
      <DialogContent data-testid="control-slide-credits">
        <CreditsList credits={rollUpCredits(slide)} />
      </DialogContent>
      <DialogActions>
        <Button onClick={onClose}>Close</Button>
      </DialogActions>
    </Dialog>
  )
}
