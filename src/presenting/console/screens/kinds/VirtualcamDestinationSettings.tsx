import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import type { VirtualcamStatus } from '../../../../../bridge/areas/outputs.ts'
import { isMac, thisComputer } from '../../../../services/app/thisComputer.ts'
import { Hint } from '../../../../ui/fields/fieldLayout.tsx'
import type { KindProps } from './kindFields.tsx'
import { useVirtualcamStatus, type VirtualcamReadiness } from './useVirtualcamStatus.ts'

type Words = [headline: string, ...details: string[]]
const outputs = () => globalThis.desktopAPI!.orvanePopout

function feedWords({ feeding, sinkOpen, framesEnqueued, lastFrameAgeMs, message }: VirtualcamStatus): Words {
  if (feeding) return ['Sending', `${framesEnqueued.toLocaleString()} frames sent. Pick “Hesk Editor Camera” in Zoom.`]
  if (!sinkOpen) return ['Connecting…', 'Looking for the camera’s input every couple of seconds — nothing to do.']
  const since = lastFrameAgeMs < 0 ? 'the whole session' : `${Math.round(lastFrameAgeMs / 1000)}s`
  return [
    'Not sending',
    `The camera accepted no frames for ${since}. Reconnect, or disarm and arm this output again.`,
    message,
  ]
}

function wordsOf(status: VirtualcamStatus, readiness: VirtualcamReadiness, isArmed: boolean): Words {
  const { state, message, unsupportedLocation, missingEntitlement, blockedReason } = status
  if (readiness === 'unavailable') return [`Not available on ${thisComputer()}`, message]
  if (readiness === 'ready') return isArmed ? feedWords(status) : ['Ready']
  if (readiness === 'awaiting-approval')
    return [
      state === 'reboot-required'
        ? 'Restart the Mac to finish installing'
        : 'Installed — now switch it on in System Settings',
    ]
  if (readiness === 'error') {
    const moving = unsupportedLocation && 'Move Hesk Editor into the Applications folder and open it from there.'
    const hint = moving || (missingEntitlement ? 'This build of Hesk Editor may not install cameras.' : blockedReason)
    return ['Could not install', message || 'macOS refused the install without saying why.', hint]
  }
  if (state === 'requesting') return ['Installing…']
  return [
    'Not installed',
    `Installs a ${isMac() ? 'macOS ' : ''}camera so Zoom, Meet and Chrome can pick up the program.`,
  ]
}

const ApprovalSteps = () => (
  <Box component="ol" sx={{ m: 0, pl: 2.5, fontSize: 12, color: 'text.secondary' }}>
    <li>Open System Settings ▸ General ▸ Login Items &amp; Extensions.</li>
    <li>Under Extensions, open Camera Extensions.</li>
    <li>Switch Hesk Editor on, and come back here.</li>
  </Box>
)

export function VirtualcamDestinationSettings({ destination: { id, status: outputStatus } }: KindProps) {
  const isArmed = outputStatus === 'armed'
  const reconnect = () => outputs().reconnectVirtualcam(id)
  const onReady = ({ feeding }: VirtualcamStatus) => void (isArmed && !feeding && reconnect().catch(() => {}))
  const { status, readiness, busy, failure, run } = useVirtualcamStatus({ isArmed, onReady })
  if (!status) return <Hint>Looking for the camera…</Hint>

  const isReady = readiness === 'ready'
  const usual = wordsOf(status, readiness, isArmed)
  const [headline, ...details] = failure ? [isReady ? usual[0] : 'Could not install', failure] : usual
  const mayInstall = status.available && !isReady && !status.unsupportedLocation && !status.missingEntitlement
  const hasFailed = failure !== '' || readiness === 'error'
  const showsSteps =
    !hasFailed && (readiness === 'awaiting-approval' || (isMac() && isArmed && readiness === 'not-installed'))
  const isLit = hasFailed || readiness === 'awaiting-approval' || (isReady && (!isArmed || status.sinkOpen))
  const button = (label: string, work: Parameters<typeof run>[0], color: 'primary' | 'error' = 'primary') => (
    <Button size="small" color={color} disabled={busy || status.state === 'requesting'} onClick={() => run(work)}>
      {label}
    </Button>
  )
  return (
    <>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, minHeight: 30, fontSize: 13 }}>
        <Box
          sx={{
            flex: 'none',
            width: 8,
            height: 8,
            borderRadius: '50%',
            bgcolor: isLit ? 'primary.main' : 'text.disabled',
          }}
        />
        <Box sx={{ flex: 1 }}>{headline}</Box>
        {mayInstall &&
          (hasFailed || readiness === 'not-installed') &&
          button(hasFailed ? 'Try again' : 'Install camera', outputs().activateVirtualcam)}
        {isArmed && !status.feeding && status.available && button('Reconnect', reconnect)}
        {isReady && !isArmed && button('Uninstall', outputs().deactivateVirtualcam, 'error')}
      </Box>
      {details.filter(Boolean).map((line) => (
        <Box key={line} sx={{ userSelect: 'text' }}>
          <Hint isWarning={hasFailed}>{line}</Hint>
        </Box>
      ))}
      {showsSteps && <ApprovalSteps />}
      {showsSteps && <div>{button('Open System Settings', outputs().openCameraExtensionSettings)}</div>}
    </>
  )
}
