import Link from '@mui/material/Link'
import Typography from '@mui/material/Typography'
import { openWebAddress } from '../../services/app/openWebAddress.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { MainButton } from '../../ui/dialogs/buttons.tsx'
import { ProductMark } from './account/ProductMark.tsx'
import { useUpdaterState } from './account/useUpdaterState.ts'

const ndiAddress = 'https://ndi.video'

export function AboutDialog({ onClose }: { onClose: () => void }) {
  const { appVersion } = useUpdaterState()
  return (
    <DialogFrame
      title="About Hesk Editor"
      onClose={onClose}
      paperSx={{ width: 360 }}
      maxWidth="sm"
      contentSx={{ display: 'flex', flexDirection: 'column', alignItems: 'center', textAlign: 'center' }}
      actions={
        <MainButton autoFocus onClick={onClose}>
          Close
        </MainButton>
      }
    >
      <ProductMark size={64} />
      <Typography variant="h3" component="p" sx={{ mt: 2 }}>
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
    </DialogFrame>
  )
}
