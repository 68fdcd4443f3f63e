import AssignmentOutlined from '@mui/icons-material/AssignmentOutlined'
import ChatBubbleOutline from '@mui/icons-material/ChatBubbleOutlineOutlined'
import EmojiEventsOutlined from '@mui/icons-material/EmojiEventsOutlined'
import HelpOutline from '@mui/icons-material/HelpOutlineOutlined'
import VideoCameraFrontOutlined from '@mui/icons-material/VideoCameraFrontOutlined'
import { lazy, useEffect, useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { ConsoleTab } from '../../presenting/console/index.ts'
import { AudienceChatPanel } from './AudienceChatPanel.tsx'
import { FormsTab } from './FormsTab.tsx'
import { GamesTab } from './GamesTab.tsx'
import { QuestionsPanel } from './QuestionsPanel.tsx'

const countPending = (queue: readonly { status: string }[]) => queue.filter(({ status }) => status === 'pending').length

/** What waits for approval, else what came since the tab was last open. */
function useChatCount(isOpen: boolean): number {
  const messages = useEditorStore((state) => state.ovChatMessages)
  const pending = useEditorStore((state) => countPending(state.ovChatQueue))
  const [seenUntil, setSeenUntil] = useState(0)
  useEffect(
    () => (isOpen ? () => setSeenUntil(useEditorStore.getState().ovChatMessages.at(-1)?.at ?? 0) : undefined),
    [isOpen],
  )
  return pending || messages.filter(({ at }) => at > seenUntil).length
}
const useQuestionCount = () => useEditorStore((state) => countPending(state.ovQuestionQueue))

/** Those who wait in the lobby, and what the others wrote. */
const useGuestCount = () =>
  useEditorStore(({ liveGuests }) =>
    liveGuests.reduce(
      (sum, { state, admittedAt, unreadNotes = 0 }) =>
        sum + (admittedAt === null ? +(state === 'connected') : unreadNotes),
      0,
    ),
  )
const GuestsPanel = lazy(async () => ({ default: (await import('../guests/GuestsPanel.tsx')).GuestsPanel }))

export const audienceTabs: ConsoleTab[] = [
  { name: 'Chat', order: 10, Icon: ChatBubbleOutline, Panel: AudienceChatPanel, useCount: useChatCount },
  { name: 'Games', order: 20, Icon: EmojiEventsOutlined, Panel: GamesTab },
  { name: 'Questions', order: 30, Icon: HelpOutline, Panel: QuestionsPanel, useCount: useQuestionCount },
  { name: 'Guests', order: 50, Icon: VideoCameraFrontOutlined, Panel: GuestsPanel, useCount: useGuestCount },
  { name: 'Forms', order: 35, Icon: AssignmentOutlined, Panel: FormsTab },
]
