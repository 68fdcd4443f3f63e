import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Popover from '@mui/material/Popover'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { oneLine, ovcRequestGoLive } from '../../presenting/console/forAudience/index.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import { InspectorCheckbox } from '../../ui/fields/InspectorCheckbox.tsx'
import { ovSetShowQrOnPopout } from '../interaction/overlaySlides.ts'
import { useJoinCode } from '../interaction/provider.ts'
import { isHeld, isSessionLive, isViewer } from '../session/access.ts'
import { ovEndSession, ovSignOut } from '../session/lifecycle.ts'
import { codeFace, CopyLine, inRow, Quiet, stacked } from './parts.tsx'
import { MediaUploadStatus, PreloadReadinessPanel } from './ReadinessPanels.tsx'

/** An ended session can't be taken up again, and everybody would have to join anew. */
export async function askToEndSession(): Promise<void> {
  const question = {
    title: 'End the session?',
    body: 'Phones and paired screens stop following. The screens in the room go on.',
  }
  if (isViewer() || (await confirmService.confirm({ ...question, confirmLabel: 'End', confirmColor: 'error' })))
    await ovEndSession()
}

/** The session goes on without a host: nobody would move the phones any more. */
export async function askToSignOut(): Promise<void> {
  const question = {
    title: 'Sign out in the middle of a session?',
    body: 'Phones and paired screens keep what they show, and no longer follow.',
  }
  const isHosting = isSessionLive() && !isViewer()
  if (!isHosting || (await confirmService.confirm({ ...question, confirmLabel: 'Sign out', confirmColor: 'error' })))
    ovSignOut()
}

export function SessionPopover({ anchor, onClose }: { anchor: HTMLElement; onClose: () => void }) {
  const session = useEditorStore((state) => state.ovSession)
  const isPreparing = useEditorStore(isHeld)
  const isGuest = useEditorStore(isViewer)
  const showsCode = useEditorStore((state) => state.ovShowQrOnPopout)
  const { code } = useJoinCode()
  const andClose = (act: () => unknown) => () => {
    onClose()
    void act()
  }
  return (
    <Popover
      open
      anchorEl={anchor}
      onClose={onClose}
      anchorOrigin={{ vertical: 'bottom', horizontal: 'right' }}
      transformOrigin={{ vertical: -4, horizontal: 'right' }}
      slotProps={{ paper: { role: 'dialog', 'aria-label': 'Session', sx: { ...stacked, width: 340, p: 2 } } }}
    >
      <Box sx={{ ...inRow, gap: 2 }}>
        <Box
          component="img"
          src={code?.dataUrl}
          alt={`Audience QR · ${session?.shortCode}`}
          sx={{ width: 132, height: 132, flex: 'none' }}
        />
        <Box sx={{ minWidth: 0 }}>
          <Quiet>Session</Quiet>
          <Box sx={{ ...oneLine, mb: 1 }}>{session?.name || 'Live'}</Box>
          <Quiet>Short code</Quiet>
          <Box sx={{ ...codeFace, fontSize: 26 }}>{session?.shortCode}</Box>
        </Box>
      </Box>
      {code && <CopyLine text={code.url} label="Copy join link" />}
      <InspectorCheckbox
        label="Show QR on output"
        title="Covers the room's screens with the join code"
        checked={showsCode}
        onChange={(isOn) => void ovSetShowQrOnPopout(isOn)}
      />
      <MediaUploadStatus />
      <PreloadReadinessPanel />
      <Box sx={{ ...inRow, justifyContent: 'end' }}>
        <Button color="error" onClick={andClose(askToEndSession)}>
          {isGuest ? 'Leave session' : 'End session'}
        </Button>
        {isPreparing && (
          <Button variant="contained" disableElevation onClick={andClose(ovcRequestGoLive)}>
            Go live
          </Button>
        )}
      </Box>
    </Popover>
  )
}

/** Over the console's picture of the program, while the room sees the join code in its place. */
export function JoinCodeCover() {
  const isShown = useEditorStore((state) => state.ovShowQrOnPopout)
  const { code } = useJoinCode()
  const cover = {
    position: 'absolute',
    inset: 0,
    display: 'grid',
    placeContent: 'center',
    justifyItems: 'center',
    gridTemplateColumns: '100%',
    bgcolor: '#000000b3',
    pointerEvents: 'none',
  }
  return (
    isShown && (
      <Box sx={cover}>
        {code && (
          <Box
            component="img"
            src={code.dataUrl}
            alt={`Audience QR · ${code.shortCode}`}
            sx={{ width: '32%', maxWidth: 140 }}
          />
        )}
        <Box sx={{ fontSize: 12, color: 'primary.main' }}>QR on output</Box>
        <Box sx={{ ...codeFace, fontSize: 13 }}>{code?.shortCode}</Box>
      </Box>
    )
  )
}
