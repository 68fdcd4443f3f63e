import Button from '@mui/material/Button'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import Link from '@mui/material/Link'
import Typography from '@mui/material/Typography'
import { openWebAddress } from '../../services/app/openWebAddress.ts'
import { ProductMark } from './account/ProductMark.tsx'
import { useUpdaterState } from './account/useUpdaterState.ts'

const ndiAddress = 'https://ndi.video'

export function AboutDialog({ onClose }: { onClose: () => void }) {
  const { appVersion } = useUpdaterState()
  return (
    <Dialog open onClose={onClose} aria-labelledby="about-title" slotProps={{ paper: { sx: { width: 360 } } }}>
      <DialogContent
        sx={{ display: 'flex', flexDirection: 'column', alignItems: 'center', pt: 4, textAlign: 'center' }}
      >
        <ProductMark size={64} />
        <Typography id="about-title" variant="h3" component="h2" sx={{ mt: 2 }}>
          Hesk Editor
        </Typography>
        <Typography sx={{ mt: 0.5, color: 'text.secondary' }}>{appVersion ? `Version ${appVersion}` : ' '}</Typography>
        <Typography variant="caption" component="p" sx={{ mt: 3, color: 'text.secondary' }}>
          NDI® is a registered trademark of Vizrt NDI AB.
          <br />
          <Link component="button" onClick={() => openWebAddress(ndiAddress)}>
            {ndiAddress}
          </Link>
        </Typography>
      </DialogContent>
      <DialogActions sx={{ justifyContent: 'center', pb: 2.5 }}>
        <Button autoFocus variant="outlined" onClick={onClose}>
          Close
        </Button>
      </DialogActions>
    </Dialog>
  )
}
