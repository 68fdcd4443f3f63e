import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Checkbox from '@mui/material/Checkbox'
import Divider from '@mui/material/Divider'
import FormControlLabel from '@mui/material/FormControlLabel'
import Typography from '@mui/material/Typography'
import { readSharingTerms, withSharingConsent } from '../model/sharingTerms.ts'
import { SharingFields } from '../ui/fields/SharingFields.tsx'
import { useManifestWrite, useOpenManifest } from './openManifest.ts'

/** Each change is written at once. */
export function ProjectSharingSection() {
  const manifest = useOpenManifest()
  const [write, failure] = useManifestWrite()
  if (!manifest) return <Alert severity="info">Open a project to manage sharing settings.</Alert>
  const terms = readSharingTerms(manifest)
  return (
    <Box component="section" sx={{ display: 'grid', gap: 1.5, mt: 3 }}>
      <Typography variant="subtitle1" component="h3">
        Sharing
      </Typography>
      <Typography color="textSecondary">
        How this project may be reused by other churches and how you're credited when it's shared.
      </Typography>
      {failure && <Alert severity="error">{`Failed to save sharing settings: ${failure}`}</Alert>}
      <SharingFields terms={terms} onChange={(sharing) => write({ sharing })} />
      <FormControlLabel
        label="I have permission to share everything in this project with other churches — including any photos of people."
        control={
          <Checkbox
            checked={Boolean(terms.consentAffirmedAt)}
            onChange={(_event, isGiven) => write({ sharing: withSharingConsent(terms, isGiven) })}
          />
        }
      />
      <Divider />
    </Box>
  )
}
