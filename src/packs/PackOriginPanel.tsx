import ChevronRight from '@mui/icons-material/ChevronRight'
import CloudDownloadOutlined from '@mui/icons-material/CloudDownloadOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Divider from '@mui/material/Divider'
import ListItemButton from '@mui/material/ListItemButton'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { checkPackUpdate, downloadPackUpdateCopy, type PackUpdateCheck } from '../hooks/packs/packUpdates.ts'
import { useProjectFolderContext } from '../hooks/projectFolder/useProjectFolderV2.tsx'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { errorText } from '../services/app/errorText.ts'
import { toastService } from '../services/app/toastService.ts'
import type { PackOrigin } from '../services/packs/packManifest.ts'

type PanelState = 'idle' | 'checking' | 'downloading' | PackUpdateCheck
const texts: Partial<Record<PanelState, string>> = {
  current: "You're on the latest version.",
  offline: "Couldn't check for updates. Try again when you're back online.",
  downloading: 'Downloading…',
}

async function downloadCopy(slug: string): Promise<void> {
  try {
    const { folderName } = await downloadPackUpdateCopy(slug)
    toastService.success(`Downloaded the latest version to "${folderName}". This project is untouched.`)
  } catch (error) {
    toastService.error(errorText(error, 'Could not download the update.'))
  }
}

/** For a project that came from a pack. `onLeave` runs when the person goes to the pack's page. */
export function PackOriginPanel({ onLeave }: { onLeave: () => void }) {
  const origin = useProjectFolderContext().project?.['packOrigin'] as PackOrigin | undefined
  const [state, setState] = useState<PanelState>('idle')
  if (!origin) return null
  const during = (meanwhile: PanelState, work: Promise<PanelState | void>) => {
    setState(meanwhile)
    void work.then((next) => setState(next ?? 'idle'))
  }
  const showPack = () => {
    useEditorStore.getState().navigateTo({ screen: 'pack', slug: origin.packSlug })
    useEditorStore.getState().setEditorMode('packs')
    onLeave()
  }
  return (
    <Box component="section" aria-label="Vantry" sx={{ display: 'grid', gap: 1, mb: 2 }}>
      <Typography variant="subtitle1" component="h4">
        Vantry
      </Typography>
      <ListItemButton onClick={showPack} sx={{ gap: 1.5, px: 1, borderRadius: 'var(--radius-md)' }}>
        <CloudDownloadOutlined fontSize="small" />
        <Typography
          sx={{ flex: 1 }}
        >{`From Vantry — downloaded ${new Date(origin.downloadedAt).toLocaleDateString()}`}</Typography>
        <ChevronRight fontSize="small" />
      </ListItemButton>
      <Box role="status" sx={{ display: 'flex', alignItems: 'center', gap: 1.5, mb: 1 }}>
        <Button
          variant="outlined"
          disabled={state === 'checking' || state === 'downloading'}
          onClick={() => during('checking', checkPackUpdate(origin))}
        >
          {state === 'checking' ? 'Checking…' : 'Check for updates'}
        </Button>
        {state === 'update-available' && (
          <Button variant="contained" onClick={() => during('downloading', downloadCopy(origin.packSlug))}>
            Download updated version
          </Button>
        )}
        <Typography sx={{ color: 'text.secondary' }}>{texts[state]}</Typography>
      </Box>
      <Divider />
    </Box>
  )
}
