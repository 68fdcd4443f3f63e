import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import List from '@mui/material/List'
import ListItemButton from '@mui/material/ListItemButton'
import ListItemText from '@mui/material/ListItemText'
import Typography from '@mui/material/Typography'
import { Suspense, useCallback, useState, useSyncExternalStore } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { errorText } from '../../services/app/errorText.ts'
import { getPlanningCenter, restoredPlanningCenter, type PlanSummary } from '../../services/planningCenter/index.ts'
import { ThemeChip, ThemeChooserDialog } from '../../themes/index.ts'
import { Remark, Waiting } from '../parts.tsx'
import type { PlanPreselection } from '../playlistDialogs.ts'
import { QuestionDialog } from '../QuestionDialog.tsx'
import { useAnswer } from '../useAnswer.ts'
import { MainButton } from '../../ui/dialogs/buttons.tsx'
import { importPlan, planNameOf, serviceTypeNameOf } from './importPlan.ts'
import { NotConnected } from './NotConnected.tsx'

interface Props {
  preselect?: PlanPreselection
  source?: string
  onClose: () => void
}

function onSignIn(listener: () => void): () => void {
  window.addEventListener('pco-auth-changed', listener)
  return () => window.removeEventListener('pco-auth-changed', listener)
}
/** They come by themselves once somebody has connected in the settings. */
function useUpcomingPlans() {
  const isConnected = useSyncExternalStore(onSignIn, getPlanningCenter().isConnected)
  const restoring = useAnswer(restoredPlanningCenter)
  const plans = useAnswer(
    useCallback(async () => (isConnected ? getPlanningCenter().fetchPlans(50) : []), [isConnected]),
  )
  return { ...plans, isConnected, isLoading: restoring.isLoading || plans.isLoading }
}

const preselected = (plans: PlanSummary[], { planId, date }: PlanPreselection = {}) =>
  plans.find(({ id }) => id === planId) ?? (date ? plans.find(({ sortDate }) => sortDate?.startsWith(date)) : undefined)

interface ListProps {
  plans: PlanSummary[]
  selected: PlanSummary | undefined
  onSelect: (planId: string) => void
}
const PlanList = ({ plans, selected, onSelect }: ListProps) => (
  <List dense disablePadding aria-label="Plans" sx={{ maxHeight: 'min(300px, 36vh)', overflowY: 'auto', mt: -1 }}>
    {plans.map((plan) => (
      <ListItemButton
        key={plan.id}
        selected={plan === selected}
        aria-pressed={plan === selected}
        onClick={() => onSelect(plan.id)}
        sx={{ borderRadius: 'var(--radius-md)' }}
      >
        <ListItemText primary={planNameOf(plan)} secondary={serviceTypeNameOf(plan)} />
      </ListItemButton>
    ))}
  </List>
)

function SongTheme({ themeId, onPick }: { themeId: string | null; onPick: (themeId: string) => void }) {
  const [isChoosing, setChoosing] = useState(false)
  return (
    // As high as the chip: else the plans would move away under the pointer when it comes.
    <Suspense fallback={<Box sx={{ height: 47 }} />}>
      <ThemeChip label="Style new songs" themeId={themeId} onClick={() => setChoosing(true)} />
      <Suspense fallback={null}>
        {isChoosing && (
          <ThemeChooserDialog open selectedProjectId={themeId} onPick={onPick} onClose={() => setChoosing(false)} />
        )}
      </Suspense>
    </Suspense>
  )
}

export function ImportFromPlanningCenterDialog({ preselect, source, onClose }: Props) {
  const { value: plans = [], error, isConnected, isLoading } = useUpcomingPlans()
  const [planId, setPlanId] = useState<string>()
  const [themeId, setThemeId] = useState(useEditorStore.getState().activeThemeId)
  const [isBusy, setBusy] = useState(false)
  const plan = preselected(plans, planId ? { planId } : preselect)
  const start = async () => {
    setBusy(true)
    if (await importPlan(plan!, { themeProjectId: themeId ?? undefined, source })) onClose()
    else setBusy(false)
  }
  const confirm = (
    <MainButton disabled={!plan} loading={isBusy} onClick={() => void start()}>
      Import
    </MainButton>
  )
  return (
    <QuestionDialog title="Import from Planning Center" confirm={confirm} isBusy={isBusy} onCancel={onClose}>
      {isLoading && <Waiting />}
      {!isLoading && !isConnected && <NotConnected />}
      {!isLoading && isConnected && (
        <>
          <Typography variant="subtitle1">Choose a plan</Typography>
          {error !== undefined && <Alert severity="error">{errorText(error)}</Alert>}
          {!error && !plans.length && <Remark>No upcoming plans found.</Remark>}
          <PlanList plans={plans} selected={plan} onSelect={setPlanId} />
          <SongTheme themeId={themeId} onPick={setThemeId} />
        </>
      )}
    </QuestionDialog>
  )
}
