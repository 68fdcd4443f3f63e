import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Tooltip from '@mui/material/Tooltip'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { hasHost } from '../../../services/app/hasHost.ts'
import { needsDesktopText, subscriptionOf, type BrandFolderPick } from '../../../services/brands/brandFolders.ts'
import type { BrandSubscription } from '../../../services/brands/brandRecords.ts'
import { MainButton, QuietButton } from '../../../ui/dialogs/buttons.tsx'
import { DialogFrame } from '../../../ui/dialogs/DialogFrame.tsx'
import { Hint } from '../../../ui/fields/fieldLayout.tsx'

interface Props {
  open: boolean
  onCancel: () => void
  onAdd: (subscription: BrandSubscription) => void
  pickFolder: () => Promise<BrandFolderPick | null>
}

export function AddBrandDialog({ open, onCancel, onAdd, pickFolder }: Props) {
  const [picked, setPicked] = useState<BrandFolderPick | null>(null)
  const [failure, setFailure] = useState('')
  const browse = () => {
    setFailure('')
    pickFolder().then(
      (brand) => brand && setPicked(brand),
      (error: unknown) => setFailure((error as Error).message || 'Failed to load brand'),
    )
  }
  return (
    <DialogFrame
      open={open}
      title="Add Brand"
      onClose={onCancel}
      contentSx={{ display: 'grid', gap: 2 }}
      actions={
        <>
          <QuietButton onClick={onCancel}>Cancel</QuietButton>
          <MainButton disabled={!picked} onClick={() => onAdd(subscriptionOf(picked!))}>
            Add
          </MainButton>
        </>
      }
    >
      <Typography color="textSecondary">
        Pick a brand project folder. Once subscribed, brand assets appear in the Brands tab and update when the brand
        owner publishes new versions.
      </Typography>
      <Tooltip title={hasHost() ? '' : needsDesktopText}>
        <span>
          <Button variant="outlined" disabled={!hasHost()} onClick={browse}>
            Browse for brand folder…
          </Button>
        </span>
      </Tooltip>
      {failure && (
        <Typography role="alert" color="error">
          {failure}
        </Typography>
      )}
      {picked && (
        <Box sx={{ p: 1.5, border: '1px solid var(--border-default)', borderRadius: 2, overflowWrap: 'anywhere' }}>
          <Typography sx={{ fontWeight: 600 }}>{picked.brandMeta.name}</Typography>
          <Hint>{`v${picked.brandMeta.version} · ${picked.brandPath}`}</Hint>
        </Box>
      )}
    </DialogFrame>
  )
}
