import Check from '@mui/icons-material/Check'
import Close from '@mui/icons-material/Close'
import MoreHoriz from '@mui/icons-material/MoreHoriz'
import OpenInNew from '@mui/icons-material/OpenInNew'
import Send from '@mui/icons-material/Send'
import Box from '@mui/material/Box'
import OutlinedInput from '@mui/material/OutlinedInput'
import { useEffect, useRef, useState, type ReactNode } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { caption, IconAction, oneLine, useChoiceMenu, type Entry } from '../../presenting/console/forAudience/index.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import { errorText } from '../../services/app/errorText.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { ChatMessage, HeldChatMessage } from '../../services/orvane/client/index.ts'
import * as moderation from '../interaction/moderation.ts'
import { isSessionLive } from '../session/access.ts'
import { useChatPopover } from './dialogRequests.ts'
import { bareList, inRow, playerName, Problem, Quiet, Tag, timeOfDay, useCall } from './parts.tsx'

const muteChoices = { '1 minute': 60, '5 minutes': 300, '30 minutes': 1800 }
const bubble = {
  maxWidth: '85%',
  px: 1,
  py: 0.5,
  fontSize: 13,
  borderRadius: 'var(--radius-md)',
  overflowWrap: 'anywhere',
}

/** Who sent it and when, above a message or a question. */
export const SenderLine = ({
  name,
  at,
  isFlagged,
  children,
}: {
  name: string
  at: number
  isFlagged: boolean
  children?: ReactNode
}) => (
  <Box sx={{ ...inRow, ...caption, maxWidth: '100%', fontSize: 11, minHeight: 20 }}>
    <Box sx={{ ...oneLine, fontWeight: 600, textTransform: 'uppercase' }}>{name}</Box>
    {isFlagged && <Tag tone="error.light">⚑ Flagged</Tag>}
    {children}
    <Box sx={{ flex: 'none' }}>{timeOfDay(at)}</Box>
  </Box>
)

function moderationEntries(
  { id, from, playerId }: ChatMessage & { playerId: string },
  status: string | undefined,
): Entry[] {
  const told = (call: () => Promise<unknown>) => () =>
    call().catch((error: unknown) => toastService.error(errorText(error, 'Action failed')))
  const ban = async () => {
    const question = {
      title: `Ban ${from}?`,
      body: `${from} won't be able to send chat or join in again this session.`,
    }
    if (await confirmService.confirm({ ...question, confirmLabel: 'Ban', confirmColor: 'error' }))
      await moderation.ovBanPlayer(playerId)
  }
  const mutes = Object.entries(muteChoices).map(([length, seconds]) => ({
    label: `Mute for ${length}`,
    act: told(() => moderation.ovMutePlayer(playerId, seconds)),
  }))
  return [
    { label: 'Delete message', act: told(() => moderation.ovDeleteChatMessage(id)) },
    ...(status === 'muted' ? [{ label: 'Unmute', act: told(() => moderation.ovUnmutePlayer(playerId)) }] : mutes),
    status === 'banned'
      ? { label: 'Unban', act: told(() => moderation.ovUnbanPlayer(playerId)) }
      : { label: 'Ban…', isRisky: true, act: told(ban) },
  ]
}

function ChatMessageRow({ message }: { message: ChatMessage }) {
  const { from, text, at, flag, playerId = '' } = message
  const status = useEditorStore(({ ovModeratedPlayers: { [playerId]: own } }) =>
    own?.until && own.until < Date.now() ? undefined : own?.status,
  )
  const [openMenu, menu] = useChoiceMenu(() => moderationEntries({ ...message, playerId }, status))
  const isHost = from === 'host'
  return (
    <Box
      component="li"
      sx={{
        display: 'grid',
        // A long name gives way to the marks beside it.
        gridTemplateColumns: 'minmax(0, 1fr)',
        justifyItems: isHost ? 'end' : 'start',
        '&:not(:hover, :focus-within) button': { opacity: 0 },
      }}
    >
      <SenderLine name={isHost ? 'Host' : from} at={at} isFlagged={flag === 'flag'}>
        {status && <Tag>{status === 'muted' ? 'Muted' : 'Banned'}</Tag>}
      </SenderLine>
      <Box sx={{ ...inRow, width: '100%', justifyContent: isHost ? 'end' : 'start' }}>
        <Box sx={{ ...bubble, bgcolor: isHost ? 'primary.dark' : 'action.selected' }}>{text}</Box>
        {!isHost && playerId && <IconAction label={`Moderate ${from}`} Icon={MoreHoriz} onClick={openMenu} />}
      </Box>
      {menu}
    </Box>
  )
}

function PendingChatRow({ item, run }: { item: HeldChatMessage; run: (call: () => Promise<unknown>) => unknown }) {
  const decide = (action: 'approve' | 'reject') => () =>
    void run(() => moderation.ovModerateChatMessage(item.eventId, action))
  return (
    <li>
      <SenderLine name={playerName(item)} at={item.submittedAt} isFlagged={item.flag === 'flag'}>
        <Tag tone="warning.main">Pending</Tag>
      </SenderLine>
      <Box sx={inRow}>
        <Box sx={{ ...bubble, flex: 1, border: '1px dashed var(--border-strong)' }}>{item.text ?? '(removed)'}</Box>
        <IconAction
          label="Approve chat message"
          tip="Approve"
          Icon={Check}
          color="primary"
          onClick={decide('approve')}
        />
        <IconAction label="Reject chat message" tip="Reject" Icon={Close} onClick={decide('reject')} />
      </Box>
    </li>
  )
}

function HostMessageField({ isLive }: { isLive: boolean }) {
  const isEnabled = useEditorStore((state) => state.ovSessionSettings.chat.enabled)
  const hasPopover = useChatPopover((state) => state.isOpen)
  const [typed, setTyped] = useState('')
  const { isBusy, error, run } = useCall('Failed to send')
  const maySend = isLive && isEnabled && !isBusy && typed.trim() !== ''
  const placeholder = isEnabled
    ? isLive
      ? 'Message audience as Host…'
      : 'Start a session to chat'
    : 'Chat is off for this session'
  const send = async () => maySend && (await run(() => moderation.ovSendChatMessage(typed.trim()))) && setTyped('')
  return (
    <>
      <Problem>{error}</Problem>
      <Box title={placeholder} sx={inRow}>
        <OutlinedInput
          size="small"
          fullWidth
          disabled={!isLive || !isEnabled}
          readOnly={isBusy}
          value={typed}
          placeholder={placeholder}
          onChange={({ target }) => setTyped(target.value)}
          onKeyDown={({ key, shiftKey, nativeEvent }) =>
            key === 'Enter' && !shiftKey && !nativeEvent.isComposing && void send()
          }
          inputProps={{ 'aria-label': 'Send chat message as host' }}
          sx={{ fontSize: 13 }}
        />
        <IconAction label="Send chat" Icon={Send} color="primary" disabled={!maySend} onClick={() => void send()} />
        {!hasPopover && (
          <IconAction
            label="Keep chat open"
            tip="Keep the chat open beside the other tabs"
            Icon={OpenInNew}
            onClick={() => useChatPopover.setState({ isOpen: true })}
          />
        )}
      </Box>
    </>
  )
}

export function AudienceChatPanel() {
  const messages = useEditorStore((state) => state.ovChatMessages)
  const queue = useEditorStore((state) => state.ovChatQueue)
  const isLive = useEditorStore(isSessionLive)
  const { error, run } = useCall()
  const list = useRef<HTMLUListElement>(null)
  const pending = queue.filter(
    ({ status, eventId }) => status === 'pending' && !messages.some(({ id }) => id === eventId),
  )
  const rows = [
    ...messages.map((message) => ({ at: message.at, row: <ChatMessageRow key={message.id} message={message} /> })),
    ...pending.map((item) => ({
      at: item.submittedAt,
      row: <PendingChatRow key={item.eventId} item={item} run={run} />,
    })),
  ].toSorted((a, b) => a.at - b.at)
  useEffect(() => {
    // Not under the pointer: the button that it is about to press would be another message's.
    if (rows.length && !list.current?.matches(':hover')) list.current?.scrollTo({ top: list.current.scrollHeight })
  }, [rows.length])
  return (
    <Box sx={{ height: '100%', display: 'flex', flexDirection: 'column', gap: 0.5 }}>
      <Problem>{error}</Problem>
      <Box component="ul" ref={list} aria-label="Chat messages" sx={{ ...bareList, flex: '1 1 0', overflowY: 'auto' }}>
        {rows.map(({ row }) => row)}
        {!rows.length && (
          <Quiet>{isLive ? 'Audience messages will appear here' : 'Chat is live during a session'}</Quiet>
        )}
      </Box>
      <HostMessageField isLive={isLive} />
    </Box>
  )
}
