import ArrowDropDown from '@mui/icons-material/ArrowDropDown'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import FormControlLabel from '@mui/material/FormControlLabel'
import LinearProgress from '@mui/material/LinearProgress'
import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'
import Switch from '@mui/material/Switch'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { openProjectAtPath } from '../../projects/files/openProject.ts'
import type { BackgroundTask } from '../../hooks/editorStore/backgroundTasksSlice.ts'
import { confirmAndRemovePack, findPackTask, installPack } from '../../hooks/packs/packHydration.ts'
import { runPackUpdate } from '../../hooks/packs/packUpdates.ts'
import { useAuth } from '../../hooks/useAuth.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import { errorText } from '../../services/app/errorText.ts'
import { hasHost } from '../../services/app/hasHost.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { CatalogPack } from '../../services/packs/catalogClient.ts'
import { syncPackToMotionsFolder } from '../../services/packs/installedPacks.ts'
import { packFolderPath } from '../../services/packs/packFolder.ts'
import { entryOf, hasPackUpdate, isPackInstalled, type InstalledPackEntry } from '../../services/packs/packRegistry.ts'
import type { ListedDownload } from '../../services/packs/remotePack.ts'

const { getState } = useEditorStore
const tell = (error: unknown) => toastService.error(errorText(error))

async function open(slug: string): Promise<void> {
  const path = await packFolderPath(slug)
  if (!(await openProjectAtPath(path))) return
  const { files, activeFileId, currentProjectName } = getState()
  const kind = files.find(({ id }) => id === activeFileId)?.fileType
  // A clip's record has no slides, and must not get any.
  if (kind && kind !== 'clip') return getState().setEditorMode('design')
  getState().setEditorMode('projects')
  getState().setViewingProject({ name: currentProjectName ?? slug, path })
}
async function update({ slug, name }: CatalogPack): Promise<void> {
  const body =
    "The pack's own files are replaced, with any changes you made to them. Files and media that you added stay."
  if (await confirmService.confirm({ title: `Update "${name}"?`, body, confirmLabel: 'Update' }))
    await runPackUpdate(slug)
}

const Progress = ({ task }: { task: BackgroundTask }) => (
  <Box sx={{ display: 'flex', alignItems: 'center', gap: 1.5 }}>
    <Box sx={{ flex: 1, minWidth: 0 }}>
      <LinearProgress aria-label={task.label} variant="determinate" value={(task.progress ?? 0) * 100} />
      <Typography variant="body2" noWrap sx={{ mt: 0.5, color: 'text.secondary' }}>
        {task.detail}
      </Typography>
    </Box>
    <Button color="inherit" onClick={() => getState().cancelTask(task.id)}>
      Cancel
    </Button>
  </Box>
)

function BundleMenu({ slug, bundles }: { slug: string; bundles: [string, ListedDownload][] }) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const { isAuthenticated } = useAuth()
  const choose = (variant: string) => {
    setAnchor(null)
    if (isAuthenticated) return void installPack(slug, { variants: [variant] })
    toastService.info('Sign in to Vantry to download packs.')
    getState().requestOpenAccountMenu()
  }
  return (
    <>
      <Button
        color="inherit"
        aria-haspopup="menu"
        endIcon={<ArrowDropDown />}
        onClick={(event) => setAnchor(event.currentTarget)}
      >
        One format
      </Button>
      <Menu anchorEl={anchor} open={anchor !== null} onClose={() => setAnchor(null)}>
        {bundles.map(([variant, { label }]) => (
          <MenuItem key={variant} onClick={() => choose(variant)}>
            {label ?? variant}
          </MenuItem>
        ))}
      </Menu>
    </>
  )
}

function MotionsSwitch({ slug, entry }: { slug: string; entry: InstalledPackEntry }) {
  const [isBusy, setBusy] = useState(false)
  const change = (enabled: boolean) => {
    setBusy(true)
    syncPackToMotionsFolder(slug, { enabled })
      .then((next) => getState().updateInstalledPack(slug, next), tell)
      .finally(() => setBusy(false))
      .catch(tell)
  }
  const control = <Switch checked={entry.ppSync?.enabled ?? false} onChange={(_event, enabled) => change(enabled)} />
  return <FormControlLabel disabled={isBusy} control={control} label="Keep a copy of the clips in the Motions folder" />
}

export function PackActions({ pack, bundles }: { pack: CatalogPack; bundles: Record<string, ListedDownload> }) {
  const { slug } = pack
  const entry = useEditorStore((state) => entryOf(state.installedPacks, slug))
  const task = useEditorStore((state) => findPackTask(state.activeTasks, slug))
  if (task) return <Progress task={task} />
  const installed = isPackInstalled(entry) ? entry : null
  const isWhole = installed?.hydration === 'full'
  const formats = hasHost() ? Object.entries(bundles).filter(([variant]) => variant !== 'all') : []
  return (
    <>
      <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1, mt: 0.5 }}>
        <Button variant="contained" onClick={() => void (isWhole ? open(slug) : installPack(slug)).catch(tell)}>
          {isWhole ? 'Open' : installed ? 'Download the rest' : 'Download'}
        </Button>
        {installed && hasPackUpdate(installed, pack) && (
          <Button variant="outlined" color="warning" onClick={() => void update(pack)}>
            Update
          </Button>
        )}
        {formats.length > 0 && (!isWhole || installed.downloadedVariants.length > 0) && (
          <BundleMenu slug={slug} bundles={formats} />
        )}
        {installed && (
          <Button color="inherit" onClick={() => void confirmAndRemovePack(slug, pack.name)}>
            Remove
          </Button>
        )}
      </Box>
      {installed?.contentHints.includes('motions') && <MotionsSwitch slug={slug} entry={installed} />}
    </>
  )
}
