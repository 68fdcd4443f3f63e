import Alert from '@mui/material/Alert'
import Typography from '@mui/material/Typography'
import { changePlaylist } from '../../hooks/playlists/runningPlaylist.ts'
import { toastService } from '../../services/app/toastService.ts'
import {
  comparePlanSongs,
  hasPullChanges,
  withPlanPulled,
  type PlanPull,
} from '../../services/playlists/plans/planPull.ts'
import { Waiting } from '../parts.tsx'
import { QuestionDialog } from '../QuestionDialog.tsx'
import { MainButton } from '../../ui/dialogs/buttons.tsx'
import { ChangeGroup } from './ChangeGroup.tsx'
import { offerMissingSongs } from './missingSongs.ts'
import type { LinkedDialogProps } from './SyncToPlanningCenterDialog.tsx'
import { usePlanItems } from './usePlanItems.ts'

const Changes = ({ pull }: { pull: PlanPull }) => (
  <>
    {!hasPullChanges(pull) && (
      <Typography>Nothing to pull — this playlist has the plan's songs as they are.</Typography>
    )}
    <ChangeGroup title="Songs that will be added" rows={pull.added.map(({ song, keyName }) => [song.title, keyName])} />
    <ChangeGroup
      title="Keys that changed"
      rows={pull.keyChanged.map((one) => [`${one.title}: ${one.oldKey} → ${one.newKey}`])}
    />
    <ChangeGroup
      title="Notes and lengths that will be the plan's"
      rows={pull.notesChanged.map(({ title, planned }) => [title, planned.description])}
    />
    <ChangeGroup title="Order" rows={pull.reordered ? [["The songs will be put in the plan's order."]] : []} />
    <ChangeGroup
      isRisky
      title="Will be removed from this playlist"
      caption="These are no longer in the plan. Their presentations stay in the library."
      rows={pull.removed.map(({ title }) => [title])}
    />
  </>
)

export function PullChangesDialog({ playlist, link, onClose }: LinkedDialogProps) {
  const { planItems, problem, isLoading } = usePlanItems(link)
  const pull = planItems && comparePlanSongs(planItems, playlist.items)
  const apply = async () => {
    onClose()
    if (!(await changePlaylist(playlist.id, (stored) => withPlanPulled(stored, planItems!)))) return
    toastService.success('Pulled the changes from Planning Center.')
    if (pull?.added.length) await offerMissingSongs(playlist.id)
  }
  const confirm = (
    <MainButton disabled={!pull || !hasPullChanges(pull)} onClick={() => void apply()}>
      Pull changes
    </MainButton>
  )
  return (
    <QuestionDialog isWide title="Pull changes from Planning Center" confirm={confirm} onCancel={onClose}>
      {isLoading && <Waiting />}
      {problem && <Alert severity="error">{problem}</Alert>}
      {pull && <Changes pull={pull} />}
    </QuestionDialog>
  )
}
