import { create } from 'zustand'
import { pollOptionKeys } from '../../content/components/questionSlots.ts'
import type { StandingsEntry } from '../../hooks/editorStore/audienceRecords.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { getJoinAlias, joinAliasReachesSession } from '../../services/orvane/client/index.ts'
import { formatMinutesSeconds, renderJoinQrDataUrl } from '../../services/orvane/joinQr.ts'
import {
  Provider,
  ProviderRegistry,
  type ProviderAction,
  type ProviderVariable,
} from '../../services/providers/index.ts'
import { baseUrl, isSessionLive, getJoinUrl, serviceAccess, sessionClock, withoutScheme } from '../session/access.ts'
import { ovRandomizerClear, ovRandomizerStart } from './moderation.ts'
import { CHAT_OVERLAY_LINES } from './overlayLayers.ts'
import { isReactionShown, ovcNoteReaction } from './reactionFade.ts'

const { getState, subscribe } = useEditorStore
type State = ReturnType<typeof getState>
type Row = [id: string, name: string, value: unknown, shape?: string]
const TICK_MS = 250
const upTo = (count: number) => Array.from({ length: count }, (_, index) => index + 1)

/** How the live session is joined; null without one, and until its code is drawn. */
export const useJoinCode = create<{ code: { shortCode: string; url: string; dataUrl: string } | null }>(() => ({
  code: null,
}))

/** The church's lasting address where it leads to this session: that one can be printed. */
async function drawJoinCode(shortCode: string | null): Promise<void> {
  const show = async (url: string) => {
    const dataUrl = await renderJoinQrDataUrl(url, 640)
    if (isSessionLive() && getState().ovSession?.shortCode === shortCode)
      useJoinCode.setState({ code: { shortCode: shortCode!, url, dataUrl } })
  }
  useJoinCode.setState({ code: null })
  if (!shortCode) return
  await show(getJoinUrl(shortCode))
  const alias = await getJoinAlias(serviceAccess()).catch(() => undefined)
  if (alias?.slug && (await joinAliasReachesSession(alias.slug, shortCode, baseUrl()))) await show(alias.url)
}

/** Best first; equal scores by name. */
export function rankPlayers({ ovLiveScores, ovScoreNames, ovLastRoundStandings }: State): StandingsEntry[] {
  const nameOf = (playerId: string) => ovScoreNames[playerId] ?? `Player ${playerId.slice(0, 4)}`
  // Of somebody who has left, the service may tell the id alone.
  const named = (entry: StandingsEntry) =>
    entry.name === entry.playerId ? { ...entry, name: nameOf(entry.playerId) } : entry
  const players = new Map((ovLastRoundStandings?.entries ?? []).map((entry) => [entry.playerId, named(entry)]))
  for (const [playerId, score] of Object.entries(ovLiveScores))
    players.set(playerId, { name: nameOf(playerId), ...players.get(playerId), playerId, score })
  return [...players.values()].toSorted((a, b) => b.score - a.score || a.name.localeCompare(b.name))
}

/** As many letters as stand beside the join card; those of wide scripts count twice. */
const CHAT_LINE_LETTERS = 80
function cutToChatLine(text: string): string {
  const letters = Array.from(text.replace(/\s+/g, ' '))
  let room = CHAT_LINE_LETTERS
  const end = letters.findIndex((letter) => (room -= letter >= '\u2e80' ? 2 : 1) < 0)
  return end < 0 ? letters.join('') : `${letters.slice(0, end).join('').trimEnd()}…`
}

function sessionRows({
  ovConnectedCount,
  ovReactionEvents,
  ovRandomizer,
  ovCurrentQuestion,
  ovChatMessages,
}: State): Row[] {
  const { code } = useJoinCode.getState()
  const address = code && withoutScheme(code.url)
  const chatLine = (line: number) => {
    const message = ovChatMessages[ovChatMessages.length - CHAT_OVERLAY_LINES - 1 + line]
    return message ? cutToChatLine(`${message.from === 'host' ? 'Host' : message.from}: ${message.text}`) : null
  }
  return [
    ['session.qr', 'Join QR', code?.dataUrl, 'image'],
    ['session.joinUrl', 'Join address', address],
    ['session.joinLabel', 'Join at…', address && `Join at ${address}`],
    ['session.code', 'Join code', code?.shortCode ?? null],
    [
      'session.offlineLabel',
      'Not live yet',
      isSessionLive() ? null : 'Not live yet — start a session to get the join code',
    ],
    ['session.connected', 'People connected', ovConnectedCount, 'number'],
    ['session.reactionOverlayText', 'Latest reaction', (isReactionShown() && ovReactionEvents.at(-1)?.emoji) || null],
    ['question.text', 'Audience question', ovCurrentQuestion?.text],
    ['question.author', 'Who asked', ovCurrentQuestion ? ovCurrentQuestion.authorName : undefined],
    [
      'randomizer.winner',
      'Picked at random',
      ovRandomizer && (ovRandomizer.phase === 'picked' ? ovRandomizer.winnerLabel : '…'),
    ],
    ...upTo(CHAT_OVERLAY_LINES).map((line): Row => [`chat.line${line}`, `Chat Overlay Line ${line}`, chatLine(line)]),
  ]
}

/** Milliseconds until the open poll closes; null without one. */
export function pollRemainingMs({ ovTriviaState: poll }: State): number | null {
  if (!poll?.deadline) return null
  return poll.status === 'active' ? Math.max(0, poll.deadline - sessionClock.now()) : 0
}

function pollRows(state: State): Row[] {
  const { ovTriviaState: poll, ovPollResults: results, ovActivePollId } = state
  // Until the service has opened the new question, the votes are those of the last one, whose last figures can be late.
  const pollId = ovActivePollId ?? poll?.pollId
  const isCurrent = pollId === poll?.pollId
  const isCounted = results?.pollId && pollId ? results.pollId === pollId : isCurrent
  const tallies = { ...(isCounted && results?.tallies), ...(isCurrent && poll?.tallies) }
  const total = Object.values(tallies).reduce((sum, count) => sum + count, 0)
  const remainingMs = isCurrent ? pollRemainingMs(state) : null
  const choices = new Set([...pollOptionKeys, ...(poll?.options ?? []).map(({ id }) => id)])
  return [
    ['poll.remaining', 'Time to answer', remainingMs === null ? undefined : formatMinutesSeconds(remainingMs)],
    ['poll.total', 'Votes', total, 'number'],
    ...[...choices].flatMap((choice): Row[] => [
      [`poll.count.${choice}`, `Votes for ${choice.toUpperCase()}`, tallies[choice] ?? 0, 'number'],
      [
        `poll.percent.${choice}`,
        `Percent for ${choice.toUpperCase()}`,
        Math.round((100 * (tallies[choice] ?? 0)) / (total || 1)),
        'number',
      ],
    ]),
  ]
}

function standingsRows(state: State): Row[] {
  const ranked = rankPlayers(state)
  const rising = ranked.filter(({ rankDelta = 0 }) => rankDelta > 0).toSorted((a, b) => b.rankDelta! - a.rankDelta!)
  // Without a session a design shows its own sample names.
  const nobody = isSessionLive(state) ? null : undefined
  return [
    ...upTo(10).flatMap((rank): Row[] => {
      const { name = nobody, score = nobody, pointsEarned } = ranked[rank - 1] ?? {}
      return [
        [`rank${rank}.name`, `Rank ${rank} name`, name],
        [`rank${rank}.score`, `Rank ${rank} score`, score, 'number'],
        [
          `rank${rank}.points`,
          `Rank ${rank} points this round`,
          pointsEarned ? `+${pointsEarned}` : ranked[rank - 1] ? null : nobody,
        ],
      ]
    }),
    ...upTo(3).flatMap((place): Row[] => [
      [`rising${place}.name`, `Climber ${place} name`, rising[place - 1]?.name],
      [`rising${place}.delta`, `Climber ${place} places gained`, rising[place - 1]?.rankDelta, 'number'],
    ]),
  ]
}

const actions: (ProviderAction & { run: (options: Record<string, unknown>) => unknown })[] = [
  {
    id: 'vote',
    name: 'Vote',
    description: 'Records a vote for the bound choice on the current poll/trivia slide.',
    options: [
      {
        type: 'dropdown',
        id: 'choice',
        label: 'Choice',
        default: 'a',
        choices: pollOptionKeys.map((id) => ({ id, label: id.toUpperCase() })),
      },
    ],
    run: () => Promise.reject(new Error('Votes are cast on the audience’s phones.')),
  },
  {
    id: 'randomizer_start',
    name: 'Pick somebody at random',
    options: [{ type: 'number', id: 'seconds', label: 'Seconds to spin', default: 3, min: 0, max: 60 }],
    run: ({ seconds }) => ovRandomizerStart(Number(seconds) * 1000),
  },
  { id: 'randomizer_clear', name: 'Clear the random pick', options: [], run: ovRandomizerClear },
]

const followed = [
  'ovStatus',
  'ovConnectedCount',
  'ovReactionEvents',
  'ovRandomizer',
  'ovCurrentQuestion',
  'ovChatMessages',
  'ovTriviaState',
  'ovPollResults',
  'ovActivePollId',
  'ovLiveScores',
  'ovScoreNames',
  'ovLastRoundStandings',
] as const

/** The session's values for slides and buttons. It ticks only while a poll is open. */
export function startOrvaneProvider(): void {
  const provider = new Provider({
    id: 'orvane',
    label: 'Orvane',
    run: (id, options) => actions.find((one) => one.id === id)!.run(options),
  })
  let timer: ReturnType<typeof setTimeout> | undefined
  const publish = () => {
    const state = getState()
    const groups = { Session: sessionRows(state), Poll: pollRows(state), Standings: standingsRows(state) }
    const rows = Object.entries(groups).flatMap(([category, own]) => own.map((row) => ({ category, row })))
    provider.setVariables(
      rows.map(({ category, row: [id, name, value, shape = 'text'] }, index): ProviderVariable => ({
        id,
        name,
        value,
        shape,
        category,
        priority: 50 - index / 2,
      })),
    )
    clearTimeout(timer)
    if (pollRemainingMs(state)) timer = setTimeout(publish, TICK_MS)
  }
  const codeOf = (state: State) => (isSessionLive(state) ? state.ovSession!.shortCode : null)
  subscribe((state, before) => {
    if (state.ovReactionEvents !== before.ovReactionEvents) ovcNoteReaction(publish)
    if (codeOf(state) !== codeOf(before)) void drawJoinCode(codeOf(state))
    if (followed.some((field) => state[field] !== before[field])) publish()
  })
  useJoinCode.subscribe(publish)
  provider.setActions(actions)
  publish()
  ProviderRegistry.register(provider)
}
