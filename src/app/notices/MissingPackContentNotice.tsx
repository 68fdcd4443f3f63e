import Alert from '@mui/material/Alert'
import Button from '@mui/material/Button'
import Snackbar from '@mui/material/Snackbar'
import { useState, useSyncExternalStore } from 'react'
import { toastService } from '../../services/app/toastService.ts'
import { missingPacks, type MissingPack } from './missingPacks.ts'

export function MissingPackContentNotice() {
  const [pack] = useSyncExternalStore(missingPacks.subscribe, missingPacks.list)
  const [isBusy, setBusy] = useState(false)
  if (!pack) return null
  const fetchItems = async ({ packSlug, items }: MissingPack) => {
    setBusy(true)
    try {
      await (await import('../../hooks/packs/packHydration.ts')).ensurePackItems(packSlug, items)
      missingPacks.dismiss(packSlug)
      toastService.success(`Downloaded missing content from "${packSlug}"`)
    } catch (error) {
      toastService.error(`Download failed: ${error instanceof Error ? error.message : String(error)}`)
    } finally {
      setBusy(false)
    }
  }
  const count = pack.items.length
  return (
    <Snackbar open anchorOrigin={{ vertical: 'bottom', horizontal: 'left' }}>
      <Alert
        severity="warning"
        variant="filled"
        onClose={() => missingPacks.dismiss(pack.packSlug)}
        sx={{ alignItems: 'center' }}
      >
        {`Missing pack content: ${count} item${count === 1 ? '' : 's'} from "${pack.packSlug}"`}

        <Button color="inherit" size="small" sx={{ ml: 2 }} disabled={isBusy} onClick={() => void fetchItems(pack)}>
          {isBusy ? 'Downloading…' : 'Download'}
        </Button>
      </Alert>
    </Snackbar>
  )
}
