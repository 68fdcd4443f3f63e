import { GAME_SETTINGS_VERSION } from '../../content/games/catalogue.ts'
import {
  CROWD_GAME_START_TIMEOUT_MS,
  parseCrowdMessage,
  type CrowdMessage,
  type HostCommand,
  type SoundArgument,
} from '../../content/games/crowdProtocol.ts'
import { isRecord } from '../../model/equality.ts'

const STATE_RELAY_MS = 250
const RETRY_MS = 2000
const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/** What the console shows of a game. */
export interface GameNews {
  accepting: boolean
  phase: string
  cgPlayerCount: number
  cgHostCommands: HostCommand[]
  cgHostStatus: string
  isOverdue: boolean
}
export interface GameBridgeOptions {
  gameId: string
  settings: unknown
  /** There is a page that should start. */
  watchesStart: boolean
  toScreen: (message: CrowdMessage) => void
  /** Absent while the game runs on screen only. */
  relay?: { epoch: unknown; send: (what: 'state' | 'outcome', body: object) => Promise<unknown> } | undefined
  onNews: (news: Partial<GameNews>) => void
  onSound: (cue: string, args: SoundArgument[]) => void
  /** Answers whether a later try may succeed. */
  onRelayError: (error: unknown) => boolean
}
const nameOf = (given: unknown) => (typeof given === 'string' && given.trim()) || 'Player'

/** Stands between one running game, the console and the phones. */
export class GameHostBridge {
  private readonly options: GameBridgeOptions
  private readonly players = new Map<string, string>()
  private readonly startTimer: ReturnType<typeof setTimeout> | undefined
  private settings: unknown
  private isConfigured = false
  private hasRoster = false
  private isDisposed = false
  private isRelaying = false
  private pending: object | null = null

  constructor(options: GameBridgeOptions) {
    this.options = options
    this.settings = options.settings
    const onStartOverdue = () => options.onNews({ isOverdue: true })
    this.startTimer = options.watchesStart ? setTimeout(onStartOverdue, CROWD_GAME_START_TIMEOUT_MS) : undefined
  }

  private send(message: CrowdMessage): void {
    if (!this.isDisposed) this.options.toScreen(message)
  }
  private sendConfig(): void {
    const { gameId: game } = this.options
    this.send({ type: 'hesk-game/config', game, settings: this.settings, settingsVersion: GAME_SETTINGS_VERSION })
  }
  private sendRoster(): void {
    this.send({ type: 'hesk-game/roster', players: Array.from(this.players, ([id, name]) => ({ id, name })) })
  }
  screenReady = (): void => {
    if (this.isConfigured) return
    this.isConfigured = true
    this.sendConfig()
    if (this.players.size) this.sendRoster()
  }

  fromScreen = (data: unknown): void => {
    const { gameId, onNews, onSound } = this.options
    const message = parseCrowdMessage(data)
    if (this.isDisposed || !message || !('game' in message) || message.game !== gameId) return
    if (message.type === 'hesk-game/host')
      onNews({ cgHostCommands: message.commands, cgHostStatus: message.status ?? '' })
    if (message.type === 'hesk-game/sfx') onSound(message.cue, message.args)
    if (message.type === 'hesk-game/outcome') void this.relay('outcome', { outcome: message.outcome })
    // One that was loaded anew has forgotten everything.
    if (message.type === 'hesk-game/ready') this.isConfigured = false
    else if (message.type === 'hesk-game/state') this.takeState(message)
    else return
    clearTimeout(this.startTimer)
    onNews({ isOverdue: false })
    this.screenReady()
  }
  private takeState({ accepting, state }: { accepting: boolean; state: unknown }): void {
    const phase = isRecord(state) && state['phase']
    this.options.onNews({ accepting, ...(typeof phase === 'string' && { phase }) })
    this.pending = { accepting, state }
    if (!this.isRelaying) void this.relayStates()
  }
  /** One at a time, and always the newest. What a lost connection keeps back goes when it is there again. */
  private async relayStates(): Promise<void> {
    this.isRelaying = true
    while (this.pending && !this.isDisposed) {
      const state = this.pending
      this.pending = null
      const [isLost] = await Promise.all([this.relay('state', state), wait(STATE_RELAY_MS)])
      if (!isLost) continue
      await wait(RETRY_MS)
      this.pending ??= state
    }
    this.isRelaying = false
  }
  /** True when it got lost, and may be sent again. */
  private async relay(what: 'state' | 'outcome', body: object): Promise<boolean> {
    const { relay, onRelayError } = this.options
    try {
      await relay?.send(what, { epoch: relay.epoch, ...body })
      return false
    } catch (error) {
      return !this.isDisposed && onRelayError(error)
    }
  }

  hostEvent(event: unknown): void {
    const { relay, gameId: game, onNews } = this.options
    if (this.isDisposed || !relay || !isRecord(event) || event['epoch'] !== relay.epoch) return
    const { type, players, playerId, displayName, action } = event
    if (type === 'game-roster' && Array.isArray(players)) {
      this.hasRoster = true
      this.players.clear()
      for (const { id, name } of players.filter(isRecord))
        if (id && typeof id === 'string') this.players.set(id, nameOf(name))
      if (this.isConfigured) this.sendRoster()
    } else if (type === 'game-action' && playerId && typeof playerId === 'string' && 'action' in event) {
      if (!this.hasRoster && !this.players.has(playerId)) {
        this.players.set(playerId, nameOf(displayName))
        this.sendRoster()
      }
      this.send({ type: 'hesk-game/action', game, playerId, action })
    }
    onNews({ cgPlayerCount: this.players.size })
  }
  command = (id: string): void => this.send({ type: 'hesk-game/command', game: this.options.gameId, id })
  updateSettings(settings: unknown): void {
    this.settings = settings
    if (this.isConfigured) this.sendConfig()
  }
  dispose(): void {
    this.isDisposed = true
    clearTimeout(this.startTimer)
  }
}
