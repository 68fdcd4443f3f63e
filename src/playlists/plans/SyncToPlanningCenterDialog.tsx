import { counted } from '../../services/app/amountTexts.ts'
import Alert from '@mui/material/Alert'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { errorText } from '../../services/app/errorText.ts'
import { toastService } from '../../services/app/toastService.ts'
import {
  applyPlanSync,
  diffPlaylistAgainstPlan,
  hasChanges,
  withSyncRecorded,
  type PlanSyncDiff,
  type PlanSyncOutcome,
} from '../../services/playlists/plans/planSync.ts'
import type { PcoLink, Playlist } from '../../services/playlists/records.ts'
import { formatLength } from '../../services/playlists/times.ts'
import { Waiting } from '../parts.tsx'
import { QuestionDialog } from '../QuestionDialog.tsx'
import { MainButton } from '../../ui/dialogs/buttons.tsx'
import { ChangeGroup } from './ChangeGroup.tsx'
import { usePlanItems } from './usePlanItems.ts'

export interface LinkedDialogProps {
  playlist: Playlist
  link: PcoLink
  onClose: () => void
}
const typeNames = { song: 'Song', header: 'Header', item: 'Item' }

const Changes = ({ diff }: { diff: PlanSyncDiff }) => (
  <>
    {!hasChanges(diff) && <Typography>Nothing to sync — the PCO plan already matches this playlist.</Typography>}
    <ChangeGroup
      title="Will be added to the plan"
      rows={diff.creates.map((one) => [one.title, typeNames[one.itemType]])}
    />
    <ChangeGroup title="Will be renamed" rows={diff.retitles.map((one) => [`${one.oldTitle} → ${one.newTitle}`])} />
    <ChangeGroup
      title="Will be retimed"
      rows={diff.relengths.map((one) => [`${one.title}: ${formatLength(one.oldSec)} → ${formatLength(one.newSec)}`])}
    />
    <ChangeGroup
      title="Notes will be updated"
      rows={diff.renotes.map((one) => [one.title, one.newNote || '(cleared)'])}
    />
    <ChangeGroup
      title="Will be reordered"
      rows={diff.resequences.map((one) => [one.title, `position ${one.oldSequence} → ${one.newSequence}`])}
    />
    <ChangeGroup
      isRisky
      title="Will be removed in Planning Center"
      caption="These were removed from this playlist — Sync will delete them from the plan too."
      rows={diff.removes.map((one) => [one.title])}
    />
    <ChangeGroup
      title="Only in PCO (kept, moved after playlist items)"
      caption="Added directly in Planning Center — never touched here, so Sync leaves these alone and moves them after the playlist's own items."
      rows={diff.pcoOnly.map((one) => [one.title])}
    />
  </>
)

function tellOutcome({ errors, removedIds }: PlanSyncOutcome): void {
  if (errors.length) return toastService.error(`Synced with ${errors.length} problem(s): ${errors[0]}`)
  const removed = removedIds.length ? ` Removed ${counted(removedIds.length, 'item')}.` : ''
  toastService.success(`Synced to Planning Center.${removed}`)
}

export function SyncToPlanningCenterDialog({ playlist, link, onClose }: LinkedDialogProps) {
  const { planItems, problem, isLoading } = usePlanItems(link)
  const [isBusy, setBusy] = useState(false)
  // When only the playlist could not be saved, the next try must not add everything to the plan again.
  const [sent, setSent] = useState<{ diff: PlanSyncDiff; outcome: PlanSyncOutcome } | null>(null)
  const diff = sent?.diff ?? (planItems && diffPlaylistAgainstPlan(planItems, playlist.items, link.syncedItemIds))
  const sync = async (wanted: PlanSyncDiff) => {
    setBusy(true)
    try {
      const outcome = sent?.outcome ?? (await applyPlanSync(link, wanted))
      setSent({ diff: wanted, outcome })
      await useEditorStore
        .getState()
        .mutatePlaylist('', playlist.id, (stored) => withSyncRecorded(stored, wanted, outcome))
      // Undo would bring back rows without their new links.
      useEditorStore.setState({ playlistOverlayHistory: null })
      tellOutcome(outcome)
      onClose()
    } catch (error) {
      toastService.error(errorText(error, 'Sync to PCO failed.'))
      setBusy(false)
    }
  }
  const confirm = (
    <MainButton disabled={!diff || !hasChanges(diff)} loading={isBusy} onClick={() => void sync(diff!)}>
      Sync to Planning Center
    </MainButton>
  )
  return (
    <QuestionDialog isWide title="Sync to Planning Center" confirm={confirm} isBusy={isBusy} onCancel={onClose}>
      {isLoading && <Waiting />}
      {problem && <Alert severity="error">{problem}</Alert>}
      {diff && <Changes diff={diff} />}
    </QuestionDialog>
  )
}
