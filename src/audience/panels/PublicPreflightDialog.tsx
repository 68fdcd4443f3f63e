import LockOutlined from '@mui/icons-material/LockOutlined'
import Public from '@mui/icons-material/Public'
import WarningAmber from '@mui/icons-material/WarningAmber'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { oneLine } from '../../presenting/console/forAudience/index.ts'
import { ovcCancelPublicPreflight, ovcConfirmPublicPreflight } from '../../presenting/console/index.ts'
import { audienceJoinSite } from '../../services/app/makerServices.ts'
import { QuietButton } from '../../ui/dialogs/buttons.tsx'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { Section } from '../../ui/dialogs/Section.tsx'
import { describeDestinationPrivacy, type DestinationPrivacy } from '../screens/describe.ts'
import { isHeld, withoutScheme } from '../session/access.ts'
import { ovPrepareSession } from '../session/start.ts'
import { inRow, Problem, Quiet, stacked, Tag } from './parts.tsx'
import { isPreparationComplete, preparationLine } from './readiness.ts'

function PreflightRow({ label, isPublic, platform, detail }: DestinationPrivacy) {
  const Icon = isPublic ? Public : LockOutlined
  const frame = {
    border: '1px solid',
    borderColor: isPublic ? 'warning.main' : 'divider',
    borderRadius: 'var(--radius-md)',
  }
  return (
    <Box
      data-testid={isPublic ? 'preflight-public' : 'preflight-private'}
      sx={{ ...inRow, ...frame, gap: 1.25, px: 1.25, py: 1 }}
    >
      <Icon fontSize="small" color={isPublic ? 'warning' : 'action'} />
      <Box sx={{ flex: 1, minWidth: 0 }}>
        <Box sx={{ ...oneLine, fontSize: 14 }}>
          <b>{platform}</b> · {label}
        </Box>
        <Quiet>{detail}</Quiet>
      </Box>
      {isPublic && <Tag tone="warning.main">PUBLIC</Tag>}
    </Box>
  )
}

function Preparation({ isBusy }: { isBusy: boolean }) {
  const line = useEditorStore((state) => (isHeld(state) ? preparationLine(state.ovPrepare!, state.ovPreload) : ''))
  const error = useEditorStore((state) => state.ovError)
  if (line)
    return (
      <Box data-testid="preflight-prepare-status" role="status" sx={{ fontSize: 13 }}>
        {line}
      </Box>
    )
  return (
    <>
      <Quiet>Prepare uploads every deck, clip and font first — then Go Live opens in one step.</Quiet>
      <Button variant="outlined" disabled={isBusy} onClick={() => void ovPrepareSession()}>
        Prepare session
      </Button>
      <Problem>{error}</Problem>
    </>
  )
}

const sessionRow = (): DestinationPrivacy => ({
  id: 'orvane-session',
  label: 'Session',
  isPublic: true,
  platform: 'Orvane audience',
  detail: `Anyone with the join code at ${withoutScheme(audienceJoinSite())}`,
})

/** Nothing leaves the building before the operator has seen this. */
export function PublicPreflightDialog({ mode, ids }: { mode: 'arm' | 'go-live'; ids: string[] }) {
  const destinations = useEditorStore((state) => state.ovcWorkspace?.destinations) ?? []
  const sessionName = useEditorStore((state) => state.ovSession?.name)
  const isBusy = useEditorStore(({ ovStatus }) => ovStatus === 'authing' || ovStatus === 'starting')
  const isUnready = useEditorStore(
    (state) => isHeld(state) && !isPreparationComplete(state.ovPrepare!, state.ovPreload),
  )
  const goesLive = mode === 'go-live'
  const listed = destinations.filter(({ id }) => ids.includes(id))
  const own = listed.map((destination) => describeDestinationPrivacy(destination, sessionName))
  const rows = goesLive && !listed.some(({ kind }) => kind === 'broadcast') ? [sessionRow(), ...own] : own
  const [outside, inside] = [rows.filter(({ isPublic }) => isPublic), rows.filter(({ isPublic }) => !isPublic)]
  const alreadyOn = destinations
    .filter(({ id, status }) => status === 'armed' && !ids.includes(id))
    .map(({ label }) => label)
  const starts = outside.length === 1 ? `Start ${outside[0]!.platform}` : 'Start all'
  const section = (title: string, entries: DestinationPrivacy[]) =>
    entries.length > 0 && (
      <Section title={title}>
        {entries.map((entry) => (
          <PreflightRow key={entry.id} {...entry} />
        ))}
      </Section>
    )
  return (
    <DialogFrame
      title={
        <span id="public-preflight-title">{goesLive ? 'Go Live — about to send' : 'Turn on a public output?'}</span>
      }
      Icon={WarningAmber}
      onClose={ovcCancelPublicPreflight}
      contentSx={{ ...stacked, gap: 1.5 }}
      actions={
        <>
          <QuietButton onClick={ovcCancelPublicPreflight}>Cancel</QuietButton>
          <Button
            variant="contained"
            color="warning"
            disableElevation
            disabled={isBusy}
            onClick={() => void ovcConfirmPublicPreflight()}
          >
            {goesLive ? (isUnready ? 'Go live anyway' : 'Go Live') : starts}
          </Button>
        </>
      }
    >
      {section('Public — these leave the building', outside)}
      {section('In the room', inside)}
      {alreadyOn.length > 0 && <Quiet>Already on: {alreadyOn.join(', ')}</Quiet>}
      {goesLive && <Preparation isBusy={isBusy} />}
    </DialogFrame>
  )
}
