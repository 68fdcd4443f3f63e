import LinkIcon from '@mui/icons-material/Link'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import Typography from '@mui/material/Typography'
import { useCallback, useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { describeTimeAgo } from '../../projects/cards/projectTexts.ts'
import { lastLookAt } from '../../services/playlists/plans/planLooks.ts'
import type { PcoLink, Playlist } from '../../services/playlists/records.ts'
import { useAnswer } from '../useAnswer.ts'
import { useSongRepair } from './missingSongs.ts'
import { PullChangesDialog } from './PullChangesDialog.tsx'
import { SyncToPlanningCenterDialog } from './SyncToPlanningCenterDialog.tsx'

/** What ties a playlist to its plan. */
export function PlanLinkBar({ playlist, link }: { playlist: Playlist; link: PcoLink }) {
  const [dialog, setDialog] = useState<'pull' | 'sync' | null>(null)
  const { isBusy } = useSongRepair()
  const { planId, serviceTypeId, planName } = link
  const { value: lookedAt } = useAnswer(useCallback(() => lastLookAt(planId), [planId]))
  const onPull = () => setDialog('pull')
  const onSync = () => setDialog('sync')
  const shared = { playlist, link, onClose: () => setDialog(null) }
  const showPlan = () => void useEditorStore.getState().openPlaylistOverlay({ planId, serviceTypeId })
  return (
    <Box
      sx={{
        display: 'flex',
        alignItems: 'center',
        gap: 1,
        px: 2,
        py: 0.5,
        borderBottom: '1px solid var(--border-subtle)',
      }}
    >
      <LinkIcon fontSize="small" color="disabled" />
      <Typography noWrap color="textSecondary" title={`Linked to "${planName}"`} sx={{ flex: 1 }}>
        Linked: {planName}
        {lookedAt && ` · Last looked ${describeTimeAgo(lookedAt).replace('Just', 'just')}`}
      </Typography>
      {isBusy && (
        <Typography role="status" color="textSecondary" sx={{ mr: 1 }}>
          <CircularProgress size={12} sx={{ mr: 1 }} />
          Making songs…
        </Typography>
      )}
      <Button size="small" title="See and print the plan as Planning Center has it" onClick={showPlan}>
        View plan
      </Button>
      <Button size="small" title="Pull changes from Planning Center" onClick={onPull}>
        Pull changes
      </Button>
      <Button size="small" title="Push this playlist's changes to Planning Center" onClick={onSync}>
        Sync to Planning Center
      </Button>
      {dialog === 'pull' && <PullChangesDialog {...shared} />}
      {dialog === 'sync' && <SyncToPlanningCenterDialog {...shared} />}
    </Box>
  )
}
