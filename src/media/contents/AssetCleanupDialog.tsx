import ErrorOutlined from '@mui/icons-material/ErrorOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import Typography from '@mui/material/Typography'
import { useCallback, useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { toastService } from '../../services/app/toastService.ts'
import {
  deleteScannedAssets,
  scanUnusedAssets,
  screenRenditionStats,
  type UnusedAssets,
} from '../../services/projectFolder/assets/assetCleanup.ts'
import type { AssetEntry } from '../../services/projectFolder/assets/assetRecords.ts'
import type { AssetService } from '../../services/projectFolder/assets/AssetService.ts'
import { counted, formatSize } from '../../services/app/amountTexts.ts'
import { Picture } from '../parts.tsx'
import { useAnswer } from '../useAnswer.ts'
import { noteAssetsChanged } from '../useProjectAssets.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
import { contentThumbnail } from './ContentItemCard.tsx'
import { assetEntryToContentItem } from './contentItems.ts'

const stripLength = 7
const row = { display: 'flex', alignItems: 'center', gap: 1 }
const sentenceOf = (error: unknown, otherwise: string) => (error instanceof Error && error.message) || otherwise

function Thumbnail({ entry, assets }: { entry: AssetEntry; assets: AssetService }) {
  const url = useAnswer(useCallback(() => contentThumbnail(assetEntryToContentItem(entry), assets), [entry, assets]))
  return (
    <Box
      role="img"
      aria-label={entry.originalName}
      title={entry.originalName}
      sx={{
        position: 'relative',
        width: 56,
        height: 56,
        overflow: 'hidden',
        bgcolor: 'var(--bg-dark)',
        borderRadius: 'var(--radius-sm)',
      }}
    >
      <Picture url={url} />
    </Box>
  )
}

function Findings({ scan, assets }: { scan: UnusedAssets | string | undefined; assets: AssetService }) {
  if (typeof scan !== 'object')
    return (
      <Box role="status" sx={row}>
        {scan ? <ErrorOutlined color="error" /> : <CircularProgress size={18} />}
        <Typography>{scan ? `${scan} Nothing was deleted.` : 'Scanning every file in this project…'}</Typography>
      </Box>
    )
  const { unused, scannedFiles, totalBytes } = scan
  if (!unused.length)
    return <Typography>Every asset in this project is referenced by a file — nothing to clean up.</Typography>
  return (
    <>
      <Typography>
        {counted(unused.length, 'unused asset')} found across {counted(scannedFiles, 'file')} — {formatSize(totalBytes)}{' '}
        total.
      </Typography>
      <Box sx={{ ...row, flexWrap: 'wrap' }}>
        {unused.slice(0, stripLength).map((entry) => (
          <Thumbnail key={entry.hash} entry={entry} assets={assets} />
        ))}
        {unused.length > stripLength && (
          <Typography color="text.secondary">+{unused.length - stripLength} more</Typography>
        )}
      </Box>
      <Typography variant="body2" color="text.secondary">
        This permanently deletes the bytes for assets no file in this project references. It cannot be undone.
      </Typography>
    </>
  )
}

function RenditionRow({ assets }: { assets: AssetService }) {
  const stats = useAnswer(useCallback(() => screenRenditionStats(assets), [assets]))
  const [state, setState] = useState<'there' | 'removing' | 'gone'>('there')
  // A screen may be playing one of them.
  const isShowing = useEditorStore(({ ovcWorkspace }) =>
    ovcWorkspace?.destinations.some(({ status }) => status === 'armed'),
  )
  const remove = async () => {
    setState('removing')
    try {
      await assets.removeAllVideoRenditions()
      toastService.success('Screen renditions removed — they rebuild automatically when needed.')
      setState('gone')
    } catch (error) {
      toastService.error(sentenceOf(error, 'Could not remove screen renditions.'))
      setState('there')
    }
    noteAssetsChanged()
  }
  if (!stats?.count || state === 'gone') return null
  return (
    <Box sx={{ ...row, pt: 1.5, borderTop: '1px solid var(--border-default)' }}>
      <Typography variant="body2" sx={{ flex: 1 }}>
        Screen renditions: {stats.count} file(s), {formatSize(stats.totalBytes)}
        {isShowing && '. They can be removed when no output is on.'}
      </Typography>
      <Button size="small" disabled={state === 'removing' || isShowing} onClick={() => void remove()}>
        {state === 'removing' ? 'Removing…' : 'Remove all (rebuild when needed)'}
      </Button>
    </Box>
  )
}

/** False when it failed. */
async function deleteAndTell(assets: AssetService, unused: readonly AssetEntry[]): Promise<boolean> {
  try {
    const { deletedCount, freedBytes } = await deleteScannedAssets(assets, unused)
    if (deletedCount)
      toastService.success(`Removed ${counted(deletedCount, 'unused asset')} (${formatSize(freedBytes)} freed)`)
    else toastService.info('Nothing was deleted — every asset became referenced since the preview.')
    return true
  } catch (error) {
    toastService.error(sentenceOf(error, 'Asset cleanup failed — nothing was deleted.'))
    return false
  } finally {
    noteAssetsChanged()
  }
}

export function AssetCleanupDialog({
  assetService: assets,
  onClose,
}: {
  assetService: AssetService
  onClose: () => void
}) {
  const find = useCallback(async () => {
    // A file that was just made, renamed or deleted must be on the disk as the project lists it.
    await useEditorStore
      .getState()
      .flushAutoSaveNow()
      .catch(() => {})
    return scanUnusedAssets(assets).catch((error: unknown) =>
      sentenceOf(error, 'Could not scan this project for unused assets.'),
    )
  }, [assets])
  const scan = useAnswer(find)
  const [isDeleting, setDeleting] = useState(false)
  const unused = typeof scan === 'object' ? scan.unused : null
  const remove = async () => {
    setDeleting(true)
    if (await deleteAndTell(assets, unused!)) onClose()
    else setDeleting(false)
  }
  return (
    <DialogFrame
      title="Clean Up Assets"
      maxWidth="sm"
      isBusy={isDeleting}
      onClose={onClose}
      contentSx={{ display: 'grid', gap: 1.5 }}
      actions={
        <>
          <QuietButton disabled={isDeleting} onClick={onClose}>
            {unused?.length === 0 ? 'Close' : 'Cancel'}
          </QuietButton>
          {Boolean(unused?.length) && (
            <MainButton
              isDestructive
              disabled={isDeleting}
              startIcon={isDeleting && <CircularProgress size={14} color="inherit" />}
              onClick={() => void remove()}
            >
              {isDeleting ? 'Deleting…' : `Delete ${counted(unused!.length, 'Asset')}`}
            </MainButton>
          )}
        </>
      }
    >
      <Findings scan={scan} assets={assets} />
      <RenditionRow assets={assets} />
    </DialogFrame>
  )
}
