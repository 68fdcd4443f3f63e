import Button from '@mui/material/Button'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogContentText from '@mui/material/DialogContentText'
import DialogTitle from '@mui/material/DialogTitle'
import Link from '@mui/material/Link'
import { useState } from 'react'
import { getUsageConsent, setUsageConsent } from '../observability/usageConsent.ts'

const policyAddress = (import.meta.env?.VITE_PRIVACY_ADDRESS as string | undefined) ?? 'https://vantry.example/privacy'

/** Asked once. Only an answer closes it. */
export function UsageConsentDialog() {
  const [isOpen, setOpen] = useState(() => getUsageConsent() === 'undecided')
  const answer = (isGiven: boolean) => () => {
    setUsageConsent(isGiven)
    setOpen(false)
  }
  return (
    <Dialog
      open={isOpen}
      aria-labelledby="consent-title"
      aria-describedby="consent-text"
      slotProps={{ paper: { sx: { maxWidth: 480 } } }}
    >
      <DialogTitle id="consent-title">Help fix bugs faster?</DialogTitle>
      <DialogContent>
        <DialogContentText id="consent-text">
          Hesk Editor can send anonymous usage data so we know what features to improve. We never send your project
          content — slide text, lyrics, images, file names, none of it. Only the app version and which features you use.
        </DialogContentText>
        <DialogContentText sx={{ mt: 1.5 }}>
          You can change this anytime in Settings.{' '}
          <Link href={policyAddress} target="_blank" rel="noopener">
            Read the full privacy policy
          </Link>
          .
        </DialogContentText>
      </DialogContent>
      <DialogActions>
        <Button color="inherit" onClick={answer(false)}>
          No, thanks
        </Button>
        <Button variant="outlined" onClick={answer(true)}>
          Yes
        </Button>
      </DialogActions>
    </Dialog>
  )
}
