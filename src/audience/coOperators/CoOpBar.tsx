import Close from '@mui/icons-material/Close'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Tooltip from '@mui/material/Tooltip'
import { useEffect } from 'react'
import type { CoOpState, DeckSyncEntry } from '../../hooks/editorStore/audienceRecords.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { caption, IconAction } from '../../presenting/console/forAudience/index.ts'
import { counted } from '../../services/app/amountTexts.ts'
import type { Follower } from '../../services/orvane/client/index.ts'
import { inRow, Tag, useTick } from '../panels/parts.tsx'
import { isSessionLive } from '../session/access.ts'
import * as control from './control.ts'
import { useRemoteAttribution } from './peerCommands.ts'
import { ownControllerId } from './machineIdentity.ts'

const LOOK_ELSEWHERE_EVERY_MS = 10_000
const ATTRIBUTION_SHOWN_MS = 4000
const wrapping = { ...inRow, flexWrap: 'wrap', gap: 0.5 }

const Act = ({
  label,
  name,
  tip = '',
  isDisabled,
  act,
}: {
  label: string
  name?: string
  tip?: string
  isDisabled?: boolean
  act: () => unknown
}) => (
  <Tooltip title={tip} describeChild disableInteractive>
    <Button
      size="small"
      variant="outlined"
      aria-label={name}
      disabled={isDisabled}
      onClick={() => void act()}
      sx={{ py: 0, minWidth: 0, fontSize: 12 }}
    >
      {label}
    </Button>
  </Tooltip>
)

function JoinOffer() {
  const live = useEditorStore((state) => state.ovLiveElsewhere.find(({ coOp }) => coOp))
  useEffect(() => {
    void control.ovRefreshLiveElsewhere()
    const timer = setInterval(() => void control.ovRefreshLiveElsewhere(), LOOK_ELSEWHERE_EVERY_MS)
    return () => clearInterval(timer)
  }, [])
  const tip = `Join the service already live${live?.drivingName ? ` on ${live.drivingName}` : ''} — watch it, then take control. Doesn't start a new one.`
  return (
    live && (
      <Act
        label={`Join ${live.name || live.shortCode}`}
        name="Join live service"
        tip={tip}
        act={() => control.ovJoinLiveSession(live.id)}
      />
    )
  )
}

function DeckSyncChip({ entries }: { entries: DeckSyncEntry[] }) {
  const behind = entries.filter(({ state }) => state !== 'current')
  const tip = entries.map(({ text, name }) => text ?? `${name} — up to date`).join('\n')
  if (!behind.length) return entries.length > 0 && <Tag tip={tip}>{`All ${entries.length} decks up to date`}</Tag>
  return (
    <Tag tip={tip} tone="warning.main">
      {behind.length === 1 ? behind[0]!.text : `${behind.length} decks waiting for Dropbox`}
    </Tag>
  )
}

function FollowersChip({ followers }: { followers: Follower[] }) {
  const others = followers
    .filter(({ controllerId }) => controllerId !== ownControllerId())
    .map(({ name, waiting }) => ({ name: name || 'Another Mac', waiting }))
  const tip = others
    .map(
      ({ name, waiting }) =>
        `${name} — ${waiting ? `waiting for Dropbox on ${counted(waiting, 'deck')}` : 'up to date'}`,
    )
    .join(' · ')
  const names =
    others.length > 2 ? `${others[0]!.name} +${others.length - 1}` : others.map(({ name }) => name).join(', ')
  return (
    others.length > 0 && (
      <Tag
        tip={tip}
        tone={others.some(({ waiting }) => waiting) ? 'warning.main' : undefined}
      >{`Followed by ${names}`}</Tag>
    )
  )
}

function Driving({ control: { driving, driver, host, you, onlyMe }, requestPending }: CoOpState) {
  if (driving) return <Tag tone="success.main">{`Driving · ${driver?.name || 'This Mac'}`}</Tag>
  return (
    <>
      <Tag tone="warning.main">{`Viewing · ${driver?.name || host.name || 'The host Mac'} is driving`}</Tag>
      {you === 'viewer' && onlyMe ? (
        <Act
          label={requestPending ? 'Asked…' : 'Request control'}
          isDisabled={requestPending}
          act={control.ovRequestControl}
        />
      ) : (
        <Act label={you === 'host' ? 'Take back' : 'Take control'} act={control.ovTakeControl} />
      )}
    </>
  )
}

const tips = {
  follow:
    "Play every trigger on this Mac's own screens, NDI and virtual camera, from this Mac's copy of the files (same Dropbox folder). Only triggers travel.",
  stop: "Stop playing the show on this Mac's outputs. They keep their last picture.",
  becomeHost:
    'Carry the service on from this Mac: it plays the show on its own outputs and publishes to phones and TVs. Nothing ends.',
}
function Viewing({ control: { driver, host, hostAway }, following, deckSync }: CoOpState) {
  return (
    <>
      {following && <Tag>{`Following · ${driver?.name || host.name || 'The host Mac'}`}</Tag>}
      {following && <DeckSyncChip entries={deckSync} />}
      <Act
        label={following ? 'Stop following' : 'Follow'}
        tip={following ? tips.stop : tips.follow}
        act={() => control.ovSetFollowing(!following)}
      />
      {hostAway && <Tag tone="warning.main">{`${host.name || 'The host Mac'} left`}</Tag>}
      {hostAway && <Act label="Become host" tip={tips.becomeHost} act={control.ovBecomeHost} />}
    </>
  )
}

const Roles = ({ coOp }: { coOp: CoOpState }) => (
  <Box role="group" aria-label="Co-operators" sx={wrapping}>
    <Driving {...coOp} />
    {coOp.control.you === 'viewer' && <Viewing {...coOp} />}
    <FollowersChip followers={coOp.followers} />
  </Box>
)
const drivesAsHost = ({ control: { you, driving } }: CoOpState) => you === 'host' && driving

/** The usual case, in which there is nothing to press: it must take no room from the buttons. */
export function SessionDriver() {
  const coOp = useEditorStore((state) => (isSessionLive(state) ? state.ovCoOp : null))
  return coOp && drivesAsHost(coOp) && <Roles coOp={coOp} />
}

function CoOperating({ coOp }: { coOp: CoOpState }) {
  const { incomingRequest, notice } = coOp
  return (
    <>
      {!drivesAsHost(coOp) && <Roles coOp={coOp} />}
      {incomingRequest && (
        <Box role="alert" sx={{ ...wrapping, fontSize: 13, color: 'warning.main' }}>
          {`${incomingRequest.from.name || 'Another Mac'} asks for control`}
          <Act label="Allow" act={() => control.ovAnswerControlRequest(true)} />
          <Act label="Deny" act={() => control.ovAnswerControlRequest(false)} />
        </Box>
      )}
      {notice && (
        <Box role="status" sx={inRow}>
          <Box sx={{ ...caption, flex: 1, ...(notice.tone === 'refused' && { color: 'error.light' }) }}>
            {notice.text}
          </Box>
          <IconAction label="Dismiss" Icon={Close} onClick={control.ovDismissCoOpNotice} />
        </Box>
      )}
    </>
  )
}

function CollabAttributionBanner() {
  const { last } = useRemoteAttribution()
  const now = useTick(last ? 1000 : null)
  const isOver = last !== null && now - last.ts > ATTRIBUTION_SHOWN_MS
  useEffect(() => {
    if (isOver) useRemoteAttribution.setState({ last: null })
  }, [isOver])
  return (
    last && (
      <Box
        role="status"
        data-collab-attribution="true"
        data-collab-attribution-peer={last.peerId}
        data-collab-attribution-outcome={last.outcome}
        sx={{ ...caption, color: last.outcome === 'ok' ? 'success.main' : 'warning.main' }}
      >
        {`${last.peerName} triggered: ${last.label}`}
      </Box>
    )
  )
}

/** Who drives the show and who follows it; without a session, the offer to join one that runs elsewhere. */
export function CoOpBar() {
  const isLive = useEditorStore(isSessionLive)
  const coOp = useEditorStore((state) => state.ovCoOp)
  return (
    <>
      {isLive ? coOp && <CoOperating coOp={coOp} /> : <JoinOffer />}
      <CollabAttributionBanner />
    </>
  )
}
