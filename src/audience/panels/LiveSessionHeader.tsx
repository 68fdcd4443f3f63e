import MoreVert from '@mui/icons-material/MoreVert'
import PeopleOutlined from '@mui/icons-material/PeopleOutlined'
import Podcasts from '@mui/icons-material/Podcasts'
import QrCode2 from '@mui/icons-material/QrCode2'
import SettingsOutlined from '@mui/icons-material/SettingsOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import CircularProgress from '@mui/material/CircularProgress'
import Tooltip from '@mui/material/Tooltip'
import { useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import {
  caption,
  focusRing,
  IconAction,
  listGoLiveDestinations,
  ovcRequestGoLive,
  useChoiceMenu,
  type Entry,
} from '../../presenting/console/forAudience/index.ts'
import { formatElapsed } from '../../services/app/amountTexts.ts'
import { audienceJoinSite } from '../../services/app/makerServices.ts'
import { findCommand } from '../../ui/commands/registry.ts'
import { showKeys } from '../../ui/keys/chords.ts'
import { CoOpBar } from '../coOperators/CoOpBar.tsx'
import { ovLeaveKeepRunning } from '../coOperators/control.ts'
import { JOIN_QR_OVERLAY_SYNTHETIC_ID, toggleJoinCard } from '../interaction/overlaySlides.ts'
import { isHeld, isSessionLive, isViewer, sessionClock, withoutScheme } from '../session/access.ts'
import { ovClearError, ovSetBroadcasting } from '../session/lifecycle.ts'
import { openAudienceDialog } from './dialogRequests.ts'
import { codeFace, inRow, Problem, Quiet, stacked, useTick } from './parts.tsx'
import { countPrepared } from './readiness.ts'
import { askToEndSession, askToSignOut, SessionPopover } from './SessionPopover.tsx'

const { getState } = useEditorStore
const busyLabels: Record<string, string> = { authing: 'Connecting…', starting: 'Starting…', ending: 'Ending…' }

function GoLiveButton() {
  const busyLabel = useEditorStore((state) => busyLabels[state.ovStatus])
  const error = useEditorStore((state) => state.ovError)
  const hasToken = useEditorStore((state) => state.ovToken !== null)
  const labels = useEditorStore((state) =>
    listGoLiveDestinations(state.ovcWorkspace?.destinations)
      .map(({ label }) => label)
      .join(', '),
  )
  const site = withoutScheme(audienceJoinSite())
  const tip = labels
    ? `Go Live — turns on ${labels}; audience joins at ${site}`
    : `Start a Orvane session — audience joins at ${site}`
  const start = () => {
    ovClearError()
    ovcRequestGoLive()
  }
  return (
    <Tooltip title={error ?? tip} describeChild disableInteractive>
      <Button
        size="small"
        variant="contained"
        disableElevation
        aria-label="Connect Orvane"
        aria-disabled={Boolean(busyLabel)}
        startIcon={busyLabel ? <CircularProgress size={14} color="inherit" /> : <Podcasts />}
        onClick={busyLabel ? undefined : start}
        sx={{ height: 30, borderRadius: '15px', px: 1.5, border: `1px solid ${error ? 'white' : 'transparent'}` }}
      >
        {busyLabel ?? (hasToken ? 'Go Live' : 'Connect')}
      </Button>
    </Tooltip>
  )
}

function TimeOnAir() {
  const startedAt = useEditorStore(({ ovSession }) => ovSession?.startedAt ?? ovSession?.createdAt ?? 0)
  const time = formatElapsed(Math.max(0, useTick(1000) - sessionClock.toLocal(startedAt)))
  return (
    <Box component="span" aria-label={`live for ${time}`} sx={{ ...caption, fontVariantNumeric: 'tabular-nums' }}>
      {time}
    </Box>
  )
}

function stateWordOf(state: ReturnType<typeof getState>): string {
  const { ovPrepare: prepare, ovBroadcasting } = state
  if (!isHeld(state)) return ovBroadcasting ? '' : 'PAUSED'
  if (prepare!.phase === 'prepared') return 'READY'
  return prepare!.decks.length ? `PREPARING ${countPrepared(prepare!)}/${prepare!.decks.length}` : 'PREPARING'
}

function LiveSessionPill({ onOpen }: { onOpen: (anchor: HTMLElement) => void }) {
  const word = useEditorStore(stateWordOf)
  const isPreparing = useEditorStore(isHeld)
  const code = useEditorStore((state) => state.ovSession?.shortCode)
  const connected = useEditorStore((state) => state.ovConnectedCount)
  const tone = word === 'READY' ? 'success.main' : word ? 'warning.main' : 'error.main'
  const tip = isPreparing
    ? 'Preparing — the room shows the hold card until you Go live. Click for readiness and Go live.'
    : 'Orvane session — click for QR, links, and controls'
  return (
    <Tooltip title={tip} describeChild disableInteractive>
      <ButtonBase
        aria-label="Orvane session"
        aria-haspopup="dialog"
        onClick={({ currentTarget }) => onOpen(currentTarget)}
        sx={{
          ...inRow,
          height: 30,
          // "PAUSED" and the time of a long service have to fit beside the buttons.
          ...(word ? { px: 0.75, gap: 0.5 } : { px: 1.25 }),
          fontSize: 13,
          whiteSpace: 'nowrap',
          overflow: 'hidden',
          border: '1px solid',
          borderColor: tone,
          borderRadius: '15px',
          ...focusRing,
        }}
      >
        <Box
          component="span"
          sx={
            word
              ? { color: tone, fontSize: 10, fontWeight: 700 }
              : { width: 8, height: 8, borderRadius: '50%', bgcolor: tone, flex: 'none' }
          }
        >
          {word}
        </Box>
        <Box component="span" sx={codeFace}>
          {code || 'LIVE'}
        </Box>
        <Box
          component="span"
          aria-label={`${connected} connected`}
          sx={{ ...inRow, ...caption, gap: 0.25, flex: 'none' }}
        >
          <PeopleOutlined sx={{ fontSize: 15 }} />
          {connected}
        </Box>
        {!isPreparing && <TimeOnAir />}
      </ButtonBase>
    </Tooltip>
  )
}

function JoinCardToggle() {
  const isOn = useEditorStore((state) => state.ovcActiveOverlayIds.includes(JOIN_QR_OVERLAY_SYNTHETIC_ID))
  const label = `${isOn ? 'Hide' : 'Show'} join QR overlay`
  const [keys] = [findCommand('present.join-code')?.keys ?? []].flat()
  return (
    <IconAction
      label={label}
      tip={keys ? `${label} (${showKeys(keys)})` : label}
      Icon={QrCode2}
      color={isOn ? 'primary' : 'default'}
      onClick={toggleJoinCard}
    />
  )
}

function sessionEntries(): Entry[] {
  const { ovBroadcasting, ovToken, ovCoOp } = getState()
  const isHost = isSessionLive() && !isViewer()
  return [
    isHost &&
      !isHeld() && {
        label: ovBroadcasting ? 'Pause Broadcasting' : 'Resume Broadcasting',
        act: () => ovSetBroadcasting(!ovBroadcasting),
      },
    isHost &&
      ovCoOp !== null && {
        label: 'Leave and keep it running',
        note: 'Another Mac carries the service on',
        act: ovLeaveKeepRunning,
      },
    isSessionLive() && { label: isHost ? 'End session' : 'Leave session', isRisky: isHost, act: askToEndSession },
    { label: 'Send to a screen…', act: () => openAudienceDialog({ name: 'send' }) },
    { label: 'Records…', act: () => openAudienceDialog({ name: 'records' }) },
    { label: 'Past Sessions...', act: () => openAudienceDialog({ name: 'replay' }) },
    { label: 'Sign Out of Orvane', isDisabled: !ovToken, act: askToSignOut },
  ]
}

/** Above the program: going live, and the session while it runs. */
export function LiveSessionHeader() {
  const isLive = useEditorStore(isSessionLive)
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const [openMenu, menu] = useChoiceMenu(sessionEntries)
  return (
    <Box role="group" aria-label="Audience session" sx={{ ...inRow, gap: 0, flex: 'none' }}>
      <Box onContextMenu={openMenu} sx={{ ...inRow, flex: 1 }}>
        {isLive ? <LiveSessionPill onOpen={setAnchor} /> : <GoLiveButton />}
      </Box>
      {isLive && <JoinCardToggle />}
      <IconAction
        label="Live session settings"
        Icon={SettingsOutlined}
        onClick={() => openAudienceDialog({ name: 'settings' })}
      />
      <IconAction label="Orvane options" Icon={MoreVert} aria-haspopup="menu" onClick={openMenu} />
      {menu}
      {isLive && anchor?.isConnected && <SessionPopover anchor={anchor} onClose={() => setAnchor(null)} />}
    </Box>
  )
}

/** What comes and goes of the session lies below the console's buttons, which must never move, and is never scrolled away. */
export function SessionNotices() {
  const error = useEditorStore((state) => state.ovError)
  const orphanNotice = useEditorStore((state) => state.ovOrphanEndedNotice)
  return (
    <Box
      sx={{
        ...stacked,
        gap: 0.5,
        flex: 'none',
        my: -0.5,
        maxHeight: 'min(180px, 25vh)',
        overflowY: 'auto',
        '&:empty': { display: 'none' },
      }}
    >
      <Problem>{error}</Problem>
      {orphanNotice && <Quiet>{orphanNotice}</Quiet>}
      <CoOpBar />
    </Box>
  )
}
