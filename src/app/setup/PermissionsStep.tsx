import LanOutlined from '@mui/icons-material/LanOutlined'
import MicNoneOutlined from '@mui/icons-material/MicNoneOutlined'
import ScreenshotMonitorOutlined from '@mui/icons-material/ScreenshotMonitorOutlined'
import VideocamOutlined from '@mui/icons-material/VideocamOutlined'
import Button from '@mui/material/Button'
import Chip from '@mui/material/Chip'
import { useEffect, useState } from 'react'
import { readPermissions, requestPermission, type PermissionId, type PermissionStatuses } from './permissionRequests.ts'
import { BackAndContinue, StepHeading, StepRow } from './stepParts.tsx'
import type { StepProps } from './steps.ts'

const rows = [
  { id: 'microphone', name: 'Microphone', detail: 'Sound for streams and recordings', Icon: MicNoneOutlined },
  { id: 'camera', name: 'Camera', detail: 'Live video on slides', Icon: VideocamOutlined },
  {
    id: 'screen',
    name: 'Screen Recording',
    detail: 'Other windows on slides, and bug reports',
    Icon: ScreenshotMonitorOutlined,
  },
  { id: 'localNetwork', name: 'Local Network', detail: 'Screens, phones and programs in the room', Icon: LanOutlined },
] as const
const explanations: Record<string, string> = {
  'screen denied': 'Turn Hesk Editor on in the system’s settings, then restart it.',
  'localNetwork requested': 'The system has shown its question. It does not tell us your answer.',
}
const badges: Record<string, string> = {
  'not-determined': 'Not asked yet',
  checking: 'Checking…',
  granted: 'Allowed',
  denied: 'Denied',
  requested: 'Requested',
  restricted: 'Restricted',
}

function useStatuses() {
  const [statuses, setStatuses] = useState<Partial<PermissionStatuses>>({})
  useEffect(() => {
    // Also when the person comes back from the system's settings.
    const read = () => void readPermissions().then(setStatuses, () => {})
    read()
    addEventListener('focus', read)
    return () => removeEventListener('focus', read)
  }, [])
  const set = (id: PermissionId, status: string) => setStatuses((known) => ({ ...known, [id]: status }))
  const allow = async (id: PermissionId) => {
    set(id, 'checking')
    set(id, await requestPermission(id))
  }
  return { statuses, allow }
}

export function PermissionsStep({ onNext, onBack }: StepProps) {
  const { statuses, allow } = useStatuses()
  const openSettings = (id: PermissionId) => void globalThis.desktopAPI!.permissions.openSettings(id).catch(() => {})
  return (
    <>
      <StepHeading title="Allow what you will need">
        Answered now, no question of the system comes up in the middle of a service.
      </StepHeading>
      {rows.map(({ id, name, detail, Icon }) => {
        const status = statuses[id] ?? 'checking'
        const isGood = status === 'granted' || status === 'requested'
        return (
          <StepRow
            key={id}
            icon={<Icon />}
            name={name}
            detail={explanations[`${id} ${status}`] ?? detail}
            isGood={isGood}
          >
            <Chip
              size="small"
              variant="outlined"
              color={isGood ? 'success' : 'default'}
              label={badges[status] ?? 'Unknown'}
            />
            {status === 'not-determined' && (
              <Button size="small" variant="outlined" aria-label={`Allow ${name}`} onClick={() => void allow(id)}>
                Allow
              </Button>
            )}
            {status === 'denied' && (
              <Button size="small" variant="outlined" onClick={() => openSettings(id)}>
                Open Settings
              </Button>
            )}
          </StepRow>
        )
      })}
      <BackAndContinue {...{ onBack, onNext }} />
    </>
  )
}
