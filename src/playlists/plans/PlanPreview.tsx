import { counted } from '../../services/app/amountTexts.ts'
import RemoveCircleOutlined from '@mui/icons-material/RemoveCircleOutlined'
import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Chip from '@mui/material/Chip'
import GlobalStyles from '@mui/material/GlobalStyles'
import Typography from '@mui/material/Typography'
import { useCallback, useState } from 'react'
import { describeTimeAgo } from '../../projects/cards/projectTexts.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { errorText } from '../../services/app/errorText.ts'
import { toastService } from '../../services/app/toastService.ts'
import { restoredPlanningCenter, type PlanSummary, type PlanTeamMember } from '../../services/planningCenter/index.ts'
import { changesSince, noteLook, type PlanChange } from '../../services/playlists/plans/planLooks.ts'
import { OverlayHeader } from '../overlay/OverlayHeader.tsx'
import { overlayId } from '../overlay/overlayKeys.ts'
import { Waiting } from '../parts.tsx'
import { useAnswer } from '../useAnswer.ts'
import { usePlaylists } from '../usePlaylists.ts'
import { importPlan } from './importPlan.ts'
import { PlanPrintSheet } from './PlanPrintSheet.tsx'

/** The sheet alone, on as many pages as it needs. */
const printStyles = {
  '@page': { margin: 0 },
  '@media print': {
    'html, body': {
      height: 'auto !important',
      overflow: 'visible !important',
      background: '#ffffff !important',
      colorScheme: 'light',
    },
    [`body > :not(#${overlayId}), #${overlayId} :is(header, .MuiBackdrop-root)`]: { display: 'none !important' },
    [`#${overlayId}, #${overlayId} :has(article)`]: {
      position: 'static',
      display: 'block',
      height: 'auto',
      maxWidth: 'none',
      padding: 0,
      overflow: 'visible',
      background: 'none',
      boxShadow: 'none',
    },
  },
}

async function lookAtPlan(planId: string, serviceTypeId: string | undefined) {
  const pco = await restoredPlanningCenter()
  // The list tells a plan's service type and that type's name.
  if (!serviceTypeId && !pco.getPlans().some(({ id }) => id === planId)) await pco.fetchPlans(50)
  const details = await pco.getPlanDetails(planId, serviceTypeId)
  const before = details.hasUnreadItems
    ? undefined
    : await noteLook(planId, details.items).catch((error: unknown) => {
        console.warn('[PCO] The look was not kept:', error)
        return undefined
      })
  return { details, lookedAt: before?.lookedAt, changes: changesSince(before, details.items) }
}

async function print(): Promise<void> {
  const printed = await (globalThis.desktopAPI?.print.current() ?? window.print())
  if (printed?.ok === false && !/cancel/i.test(printed.error)) toastService.error(`Could not print: ${printed.error}`)
}

function PlanActions({ plan }: { plan: PlanSummary }) {
  const [isBusy, setBusy] = useState(false)
  const linked = usePlaylists().find(({ pcoLink }) => pcoLink?.planId === plan.id)
  const onPrint = () => void print()
  const onCreatePlaylist = async () => {
    setBusy(true)
    await importPlan(plan)
    setBusy(false)
  }
  const onEditPlaylist = linked && (() => void useEditorStore.getState().openPlaylistOverlay(linked.id))
  return (
    <>
      <Button onClick={onPrint}>Print</Button>
      <Button variant={linked ? 'text' : 'contained'} loading={isBusy} onClick={() => void onCreatePlaylist()}>
        Create playlist
      </Button>
      {onEditPlaylist && (
        <Button variant="contained" onClick={onEditPlaylist}>
          Edit playlist
        </Button>
      )}
    </>
  )
}

const Team = ({ team }: { team: PlanTeamMember[] }) => (
  <Box
    aria-label="Team"
    sx={{ display: 'flex', flexWrap: 'wrap', gap: 0.75, mb: 2, displayPrint: 'none', '&:empty': { display: 'none' } }}
  >
    {team.map(({ id, name, position }) => (
      <Chip key={id} size="small" label={position ? `${name} · ${position}` : name} />
    ))}
  </Box>
)

const Removed = ({ removed }: { removed: PlanChange[] }) =>
  removed.length > 0 && (
    <Box sx={{ mt: 2, displayPrint: 'none' }}>
      <Typography variant="subtitle1">No longer in the plan</Typography>
      {removed.map(({ pcoItemId, title }) => (
        <Typography key={pcoItemId} color="textSecondary" sx={{ display: 'flex', alignItems: 'center', gap: 1 }}>
          <RemoveCircleOutlined color="error" sx={{ fontSize: 16 }} />
          <s>{title}</s>
        </Typography>
      ))}
    </Box>
  )

/** A plan as Planning Center has it now, with what changed since the last look. */
export function PlanPreview({ planId, serviceTypeId }: { planId: string; serviceTypeId: string | undefined }) {
  const { value, error, isLoading } = useAnswer(
    useCallback(() => lookAtPlan(planId, serviceTypeId), [planId, serviceTypeId]),
  )
  const { details, lookedAt, changes = [] } = value ?? {}
  const plan = details?.plan
  const facts = [
    plan?.dates,
    lookedAt && `Last looked ${describeTimeAgo(lookedAt).replace('Just', 'just')}`,
    changes.length && counted(changes.length, 'change'),
  ]
  return (
    <>
      <GlobalStyles styles={printStyles} />
      <OverlayHeader
        title={plan?.title || plan?.serviceTypeName || 'Plan preview'}
        facts={facts.filter(Boolean).join(' · ')}
      >
        {plan && <PlanActions plan={plan} />}
      </OverlayHeader>
      <Box sx={{ flex: 1, overflowY: 'auto', p: 3 }}>
        <Box sx={{ maxWidth: 860, mx: 'auto' }}>
          {isLoading && <Waiting />}
          {error !== undefined && <Alert severity="error">{errorText(error)}</Alert>}
          {details?.hasUnreadItems && (
            <Alert severity="warning" sx={{ mb: 2 }}>
              Planning Center did not send all items of this plan.
            </Alert>
          )}
          {details && <Team team={details.team} />}
          {details && <PlanPrintSheet details={details} changes={changes} />}
          <Removed removed={changes.filter(({ kind }) => kind === 'removed')} />
        </Box>
      </Box>
    </>
  )
}
