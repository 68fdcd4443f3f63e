import type { StandingsEntry, TriviaState } from '../../hooks/editorStore/audienceRecords.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { isRecord } from '../../model/equality.ts'
import {
  ovcOverlayLeaveFromSession,
  ovcOverlayVisibilityFromSession,
} from '../../presenting/console/forAudience/index.ts'
import { ovcActivateSlide, ovcClearOverlays } from '../../presenting/console/index.ts'
import {
  ADVANCE_ORIGIN_ID,
  advancedRecentlyByThisApp,
  appendChatMessage,
  appendReactionEvent,
  type ChatMessage,
} from '../../services/orvane/client/index.ts'
import type { ChannelMessage } from '../../services/orvane/client/realtime.ts'
import { ovRefreshChatQueue, ovRefreshQuestionQueue } from '../interaction/moderation.ts'
import { notePollClosed } from '../interaction/trivia.ts'
import { isViewer, sessionClock } from './access.ts'
import { ovFulfillLanguageRequest, ovRepublishIfContentChanged } from './broadcast.ts'
import { readPreloadReadiness } from './preload.ts'

const { getState, setState } = useEditorStore

const text = (value: unknown) => (typeof value === 'string' ? value : undefined)
const number = (value: unknown) => (typeof value === 'number' ? value : undefined)
const recordsIn = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : [])
type Handlers = Record<string, (event: ChannelMessage) => unknown>
const handle = (handlers: Handlers) => (event: ChannelMessage) => {
  const type = text(event['type']) ?? ''
  if (Object.hasOwn(handlers, type)) void handlers[type]!(event)
}

/** The host's own changes come back to it, and a viewer hears of them from the host itself. */
const isOrder = ({ originId }: ChannelMessage) =>
  originId !== ADVANCE_ORIGIN_ID && !isViewer() && getState().ovBroadcasting

/** A change that came with a snapshot names no origin. Late, it would put the former slide back on air. */
const isOwnChange = (originId: string | undefined, slideId: string) =>
  originId === undefined ? advancedRecentlyByThisApp(slideId) : originId === ADVANCE_ORIGIN_ID

/** A speaker with presenter access moved on: the room follows. */
function takeSlideChange(event: ChannelMessage): void {
  const [formatId, slideId, variantId] = [text(event['formatId']), text(event['slideId']), text(event['variantId'])]
  if (!formatId || !slideId || !variantId || isOwnChange(text(event['originId']), slideId)) return
  const { ovCurrentByFormat, ovPhoneFormatId, ovcLiveSlide } = getState()
  setState({ ovCurrentByFormat: { ...ovCurrentByFormat, [formatId]: { slideId, variantId } } })
  const showAt = number(event['showAt'])
  if (formatId === ovPhoneFormatId && isOrder(event) && ovcLiveSlide?.slideId !== slideId)
    void ovcActivateSlide(slideId, null, { origin: 'audience', ...(showAt && { cueAt: sessionClock.toLocal(showAt) }) })
}

function takePollClosed(event: ChannelMessage): void {
  if (!Array.isArray(event['leaderboard'])) return
  const pollId = text(event['pollId']) ?? text(event['slideId']) ?? ''
  const entries = recordsIn(event['leaderboard']).flatMap(
    ({ userId, username, score, rankDelta }): StandingsEntry[] => {
      const pointsEarned = number(
        recordsIn(event['perPlayer']).find(({ playerId }) => playerId === userId)?.['pointsEarned'],
      )
      if (typeof userId !== 'string') return []
      return [
        {
          playerId: userId,
          name: text(username) || userId,
          score: number(score) ?? 0,
          pointsEarned,
          rankDelta: number(rankDelta),
        },
      ]
    },
  )
  setState({ ovLastRoundStandings: { pollId, entries } })
  notePollClosed(pollId)
}

/** The first television asks for a format of its own. */
export function takeReceivers(receivers: unknown): void {
  const before = getState().ovReceivers
  if (!isRecord(receivers) || !isRecord(receivers['counts']) || JSON.stringify(before) === JSON.stringify(receivers))
    return
  const counts = receivers['counts'] as Record<string, number>
  setState({ ovReceivers: { ...receivers, counts } })
  if (!before?.counts['tv'] && counts['tv']) void ovRepublishIfContentChanged()
}

const showOverlay = (isVisible: boolean) => (event: ChannelMessage) =>
  isOrder(event) && ovcOverlayVisibilityFromSession(text(event['slideId']) ?? '', isVisible)

export const ovHandleStateEvent = handle({
  'slide-change': takeSlideChange,
  'overlay-show': showOverlay(true),
  'overlay-hide': showOverlay(false),
  'overlay-leave': (event) =>
    isOrder(event) && ovcOverlayLeaveFromSession(text(event['slideId']) ?? '', number(event['leaveMs']) ?? 0),
  'overlay-clear': (event) => isOrder(event) && ovcClearOverlays({ fromSession: true }),
  'score-update': ({ playerId, newScore, displayName }) => {
    if (typeof playerId !== 'string' || typeof newScore !== 'number') return
    const { ovLiveScores, ovScoreNames } = getState()
    const named = typeof displayName === 'string' && { ovScoreNames: { ...ovScoreNames, [playerId]: displayName } }
    setState({ ovLiveScores: { ...ovLiveScores, [playerId]: newScore }, ...named })
  },
  'poll-results': ({ pollId, slideId, tallies, totalVotes, winningChoice }) => {
    const results = {
      pollId: text(pollId) ?? text(slideId) ?? '',
      totalVotes: number(totalVotes) ?? 0,
      winningChoice: text(winningChoice) ?? '',
    }
    if (isRecord(tallies)) setState({ ovPollResults: { ...results, tallies: tallies as Record<string, number> } })
  },
  'poll-closed': takePollClosed,
  'language-requested': ({ language }) => typeof language === 'string' && ovFulfillLanguageRequest(language),
  'question-approved': ({ eventId, text: words, authorName, serverTs }) => {
    if (typeof eventId !== 'string' || typeof words !== 'string') return
    setState({
      ovCurrentQuestion: {
        eventId,
        text: words,
        authorName: text(authorName) ?? null,
        approvedAt: number(serverTs) ?? Date.now(),
      },
    })
    void ovRefreshQuestionQueue()
  },
  'question-cleared': () => {
    setState({ ovCurrentQuestion: null })
    void ovRefreshQuestionQueue()
  },
  'readiness-changed': readPreloadReadiness,
  receivers: ({ receivers }) => takeReceivers(receivers),
  randomizer: ({ phase, winnerDeviceId }) => {
    if (phase === 'spinning' || phase === 'idle') setState({ ovRandomizer: phase === 'idle' ? null : { phase } })
    if (phase !== 'picked' || typeof winnerDeviceId !== 'string') return
    const winnerLabel = text(getState().ovScoreNames[winnerDeviceId]) ?? `Player ${winnerDeviceId.slice(0, 4)}`
    setState({ ovRandomizer: { phase, winnerDeviceId, winnerLabel } })
  },
})

function changePoll({ pollId, tallies }: ChannelMessage, more: Partial<TriviaState> = {}): void {
  const { ovTriviaState: poll } = getState()
  if (poll && poll.pollId === pollId && isRecord(tallies))
    setState({ ovTriviaState: { ...poll, tallies: tallies as Record<string, number>, ...more } })
}

export const handleSessionMessage = handle({
  'poll.start': ({ poll, deadline }) => {
    if (!isRecord(poll)) return
    const { id: pollId, question, options } = poll as Pick<TriviaState, 'question' | 'options'> & { id: string }
    const open = { tallies: {}, correctOptionId: null, correctOptionIds: null, status: 'active' as const }
    setState({
      ovTriviaState: { pollId, question, options, deadline: number(deadline) ?? null, ...open },
      ovPollResults: null,
    })
  },
  'poll.results': (event) => changePoll(event),
  'poll.end': (event) => {
    const correctOptionId = text(event['correctOptionId']) ?? null
    const correctOptionIds =
      (event['correctOptionIds'] as string[] | undefined) ?? (correctOptionId ? [correctOptionId] : null)
    changePoll(event, { correctOptionId, correctOptionIds, status: 'results' })
  },
  'chat.message': ({ message }) =>
    setState({ ovChatMessages: appendChatMessage(getState().ovChatMessages, message as ChatMessage) }),
  'chat.delete': ({ eventId }) =>
    setState({ ovChatMessages: getState().ovChatMessages.filter(({ id }) => id !== eventId) }),
  'chat.pending': ovRefreshChatQueue,
  reaction: ({ reaction }) => {
    const { from, at, emoji } = isRecord(reaction) ? reaction : ({} as ChannelMessage)
    if (typeof from !== 'string' || typeof at !== 'number' || typeof emoji !== 'string') return
    setState({
      ovReactionEvents: appendReactionEvent(getState().ovReactionEvents, {
        id: `${from}:${at}:${emoji}`,
        emoji,
        at,
        from,
      }),
    })
  },
})
