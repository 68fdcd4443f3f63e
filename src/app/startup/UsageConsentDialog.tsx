import DialogContentText from '@mui/material/DialogContentText'
import Link from '@mui/material/Link'
import { useEffect, useState } from 'react'
import { whenIdle } from '../../previews/whenIdle.ts'
import { getUsageConsent, setUsageConsent } from '../observability/usageConsent.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'

const policyAddress = (import.meta.env?.VITE_PRIVACY_ADDRESS as string | undefined) ?? 'https://vantry.example/privacy'

/** Asked once. Only an answer closes it. */
export function UsageConsentDialog() {
  const [isOpen, setOpen] = useState(false)
  useEffect(() => {
    // Drawn together with the first screen, it would keep that waiting.
    if (getUsageConsent() === 'undecided') void whenIdle(300).then(() => setOpen(true))
  }, [])
  const answer = (isGiven: boolean) => () => {
    setUsageConsent(isGiven)
    setOpen(false)
  }
  return (
    <DialogFrame
      open={isOpen}
      title="Help fix bugs faster?"
      aria-describedby="consent-text"
      paperSx={{ maxWidth: 480 }}
      onClose={null}
      maxWidth="sm"
      actions={
        <>
          <QuietButton onClick={answer(false)}>No, thanks</QuietButton>
          <MainButton onClick={answer(true)}>Yes</MainButton>
        </>
      }
    >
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
    </DialogFrame>
  )
}
