import type * as Service from '../../../src/services/orvane/client/records.ts'
import type { LiveSnapshot } from '../../../src/services/orvane/snapshot/records.ts'
import type { Channels } from './channels.ts'

export interface Player {
  id: string
  name: string
}
interface Poll extends Service.TriviaQuestion {
  votes: Map<string, string>
  deadline: number
  timer: ReturnType<typeof setTimeout>
}

/** One session as the service keeps it. */
export class Session {
  readonly id = crypto.randomUUID()
  readonly record: Service.AudienceSession
  chat: Service.ChatSettings
  snapshot!: LiveSnapshot
  pointers: Service.Pointers = {}
  overlays: string[] = []
  /** Every slide that was ever published, for the replay. */
  readonly shown = new Map<string, LiveSnapshot['slides'][number]>()
  readonly events: Service.ReplayEvent[] = []
  readonly players = new Map<string, Player>()
  readonly silenced = new Set<string>()
  readonly heldChat: Service.HeldChatMessage[] = []
  readonly questions: Service.QuestionItem[] = []
  readonly forms = new Map<string, Service.OpenForm>()
  readonly submissions: Service.FormSubmission[] = []
  readonly scores = new Map<string, number>()
  readonly polls: Poll[] = []
  readonly reports = new Map<string, Service.ScreenReport>()
  readonly televisions = new Set<string>()
  grants: Service.OperatorGrant[] = []
  openPoll: Poll | null = null
  standings: { final: boolean } | null = null
  manifest: Service.PreloadManifest | null = null
  manifestVersion = 0
  ending: { endCard?: Service.EndCard; runOfShow?: Service.RunOfShowEntry[] } = {}
  publisherKey = crypto.randomUUID()
  control: Pick<Service.CoOpControl, 'host' | 'driver' | 'onlyMe' | 'hostAway'> = { host: {}, onlyMe: true }
  mirror: { state: unknown; at: number } | null = null
  readonly requests = new Map<string, Service.Machine>()
  followers: Service.Follower[] = []
  private readonly channels: Channels
  readonly now: () => number

  constructor(channels: Channels, now: () => number, name: string | undefined, chat: Service.ChatSettings) {
    this.channels = channels
    this.now = now
    this.chat = chat
    this.record = {
      id: this.id,
      shortCode: this.id.slice(0, 4).toUpperCase(),
      status: 'live',
      name,
      ownerId: 'church',
      createdAt: now(),
    }
  }

  tell(channel: 'session' | 'state' | 'chat-v2' | 'co-op' | 'host', data: object): void {
    this.channels.publish(`${channel}:${this.id}`, data)
  }
  log(type: string, payload: Record<string, unknown>, playerId = 'host'): string {
    const eventId = crypto.randomUUID()
    this.events.push({ type, payload, playerId, serverTs: this.now(), eventId })
    return eventId
  }
  receivers = () => ({ counts: { phone: this.players.size, tv: this.televisions.size } })

  point(pointers: Service.Pointers, more: object = {}): void {
    for (const [formatId, pointer] of Object.entries(pointers)) {
      if (this.pointers[formatId]?.slideId !== pointer.slideId) this.log('slide-change', { formatId, ...pointer })
      this.pointers[formatId] = pointer
      if ('originId' in more) this.tell('state', { type: 'slide-change', formatId, ...pointer, ...more })
    }
  }
  publishSnapshot(snapshot: LiveSnapshot, pointers: Service.Pointers = {}): void {
    this.snapshot = snapshot
    for (const slide of snapshot.slides) this.shown.set(slide.id, slide)
    this.point(pointers)
  }

  say({ id: playerId, name: displayName }: Player, text: string, heldId?: string): void {
    const logged = this.log('chat', { text }, playerId)
    const eventId = heldId ?? logged
    this.tell('chat-v2', { type: 'chat', eventId, playerId, serverTs: this.now(), payload: { text, displayName } })
  }
  chatFrom(player: Player, text: string): void {
    if (!this.chat.enabled || this.silenced.has(player.id)) return
    if (this.chat.mode === 'open') return this.say(player, text)
    const eventId = crypto.randomUUID()
    this.heldChat.push({
      eventId,
      playerId: player.id,
      displayName: player.name,
      text,
      status: 'pending',
      submittedAt: this.now(),
    })
    this.tell('chat-v2', { type: 'chat', eventId, playerId: player.id, payload: { pending: true } })
  }

  startPoll(question: Service.TriviaQuestion): void {
    this.closePoll()
    const deadline = this.now() + question.durationMs
    this.openPoll = {
      ...question,
      votes: new Map(),
      deadline,
      timer: setTimeout(() => this.closePoll(), question.durationMs),
    }
    this.polls.push(this.openPoll)
    this.tell('session', {
      type: 'poll.start',
      poll: { id: question.id, question: question.question, options: question.options },
      deadline,
    })
  }
  talliesOf({ votes }: Poll): Record<string, number> {
    const tallies: Record<string, number> = {}
    for (const choice of votes.values()) tallies[choice] = (tallies[choice] ?? 0) + 1
    return tallies
  }
  vote({ id }: Player, choice: string): void {
    const poll = this.openPoll
    if (!poll?.options.some((option) => option.id === choice))
      throw new Error(`"${choice}" is no answer of an open poll`)
    poll.votes.set(id, choice)
    this.tell('session', { type: 'poll.results', pollId: poll.id, tallies: this.talliesOf(poll) })
  }
  closePoll(): void {
    const poll = this.openPoll
    if (!poll) return
    clearTimeout(poll.timer)
    this.openPoll = null
    const perPlayer = [...poll.votes].map(([playerId, choice]) => ({
      playerId,
      pointsEarned: poll.correctOptionIds.includes(choice) ? poll.basePoints : 0,
    }))
    for (const { playerId, pointsEarned } of perPlayer) {
      const newScore = (this.scores.get(playerId) ?? 0) + pointsEarned
      this.scores.set(playerId, newScore)
      this.log('action', { actionId: 'pointsUp', result: { newScore } }, playerId)
      this.tell('state', { type: 'score-update', playerId, newScore, displayName: this.players.get(playerId)?.name })
    }
    const leaderboard = [...this.scores].map(([userId, score]) => ({
      userId,
      username: this.players.get(userId)?.name,
      score,
    }))
    this.tell('session', {
      type: 'poll.end',
      pollId: poll.id,
      tallies: this.talliesOf(poll),
      correctOptionIds: poll.correctOptionIds,
    })
    this.tell('state', { type: 'poll-closed', pollId: poll.id, leaderboard, perPlayer })
  }

  summarize(): Service.SessionRecord {
    const { createdAt, startedAt = createdAt, endedAt } = this.record
    const ofPhones = this.events.filter(
      ({ type, payload }) => type === 'slide-change' && payload['formatId'] === this.snapshot.phoneFormatId,
    )
    const count = (wanted: string) => this.events.filter(({ type }) => type === wanted).length
    return {
      meta: { sessionId: this.id, startedAt, endedAt },
      totals: {
        slideChanges: ofPhones.length,
        overlayActions: count('overlay'),
        attendees: { joined: this.players.size },
        chatMessages: count('chat'),
        questionsAsked: this.questions.length,
        polls: this.polls.map((poll) => ({
          pollId: poll.id,
          totals: this.talliesOf(poll),
          responses: poll.votes.size,
        })),
        peakReceivers: this.receivers().counts,
      },
      runOfShow: this.ending.runOfShow ?? [],
      timeline: ofPhones.map(({ serverTs, payload }) => ({
        at: serverTs,
        action: 'slide',
        slideId: payload['slideId'] as string,
        actor: 'host',
      })),
    }
  }
}
