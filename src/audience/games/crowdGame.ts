import { create } from 'zustand'
import { findCrowdGame, type SlideGame } from '../../content/games/catalogue.ts'
import { screenUrlForPath } from '../../content/games/crowdGameUrl.ts'
import { LOBBY } from '../../content/games/gameLayers.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { passingSound } from '../../presenting/console/forAudience/index.ts'
import { consolePorts, ovcRerenderLiveSlide } from '../../presenting/console/index.ts'
import { errorText } from '../../services/app/errorText.ts'
import { GameHostBridge, type GameNews } from '../../services/games/GameHostBridge.ts'
import { openGameWindow, resolveGame, type GameWindow } from '../../services/games/gameWindow.ts'
import {
  crowdGameClose,
  crowdGameHostSubscribe,
  crowdGameOpen,
  crowdGameOutcome,
  crowdGameState,
  statusOf,
} from '../../services/orvane/client/index.ts'
import { isSessionLive, isStillLive, isViewer, liveAccess, logFailure, sessionAccess } from '../session/access.ts'
import { tapGameWindowSound, type GameWindowSound } from '../../services/games/gameWindowSound.ts'

export type GameRequest = SlideGame & { slideId: string }
interface CrowdGameState extends GameNews {
  /** From the moment that it is asked for. */
  activeCrowdGame: GameRequest | null
  cgStatus: 'idle' | 'opening' | 'live' | 'screen-only' | 'error'
  cgError: string
  cgNote: string
  liveSource: string | null
}
const noGame: CrowdGameState = {
  activeCrowdGame: null,
  cgStatus: 'idle',
  cgError: '',
  cgNote: '',
  liveSource: null,
  accepting: false,
  phase: LOBBY,
  cgPlayerCount: 0,
  cgHostCommands: [],
  cgHostStatus: '',
  isOverdue: false,
}
/** The two switches outlast a game. */
export const useCrowdGame = create(() => ({ ...noGame, cgWindowVisible: false, cgSoundMuted: false }))
const { getState, setState } = useCrowdGame

/** What one opening has made so far, all of which its end undoes. */
interface Run {
  bridge?: GameHostBridge
  window?: GameWindow
  onPhones?: { sessionId: string; epoch: unknown }
  /** The phones see nothing more of it, unless this machine takes the same session up again. */
  hasLeftSession?: boolean
  /** The session's connection came up meanwhile. */
  hasConnected?: boolean
  windowSound?: GameWindowSound | null
  sounds?: ReturnType<typeof import('../../services/games/gameSounds.ts').createGameSoundPlayer>
}
let current: Run | null = null
/** Windows open and close in turn: the host has only one. */
let queue: Promise<unknown> = Promise.resolve()
const inTurn = (step: () => Promise<unknown>) =>
  void (queue = queue.then(step).catch(logFailure('[ov] a game failed:')))

function showAnew(slideId: string | undefined): void {
  if (slideId && useEditorStore.getState().ovcLiveSlide?.slideId === slideId)
    ovcRerenderLiveSlide().catch(logFailure('[ov] the game was not shown:'))
}
function takeNews(news: Partial<GameNews>): void {
  const before = getState()
  if (Object.entries(news).every(([field, value]) => before[field as keyof GameNews] === value)) return
  setState(news)
  if ((before.phase === LOBBY) !== (getState().phase === LOBBY)) showAnew(before.activeCrowdGame?.slideId)
}

const relayCalls = { state: crowdGameState, outcome: crowdGameOutcome }
const BEHIND = 'Phones may be behind:'

/** A session that refused the game must not restart it with every reconnect. */
let offeredTo: string | null = null

/** Answers the address of the very version that the phones get, and who plays already. */
async function openForPhones(run: Run, gameId: string, found: Awaited<ReturnType<typeof resolveGame>>) {
  const onScreenOnly = (note: string) => ({ url: found?.url ?? null, note, players: null })
  if (!isSessionLive())
    return onScreenOnly('No live Orvane session, so phones can’t join. The game is running on screen only.')
  const { sessionId } = liveAccess()
  offeredTo = sessionId
  try {
    const { game, roster } = await crowdGameOpen(sessionAccess(sessionId), { gameId, version: found?.version })
    run.onPhones = { sessionId, epoch: game.epoch }
    const pinned = found?.version && screenUrlForPath(new URL(found.url).origin, gameId, game.path)
    return { url: pinned || (found?.url ?? null), note: '', players: roster }
  } catch (error) {
    return onScreenOnly(`Orvane couldn't open the game for phones (${errorText(error)}). It's running on screen only.`)
  }
}

async function open(run: Run, { gameId, settings, slideId }: GameRequest): Promise<void> {
  const isCurrent = () => current === run
  const [found, { createGameSoundPlayer }] = await Promise.all([
    resolveGame(gameId),
    import('../../services/games/gameSounds.ts'),
  ])
  if (!isCurrent()) return
  const { url, note, players } = await openForPhones(run, gameId, found)
  if (!isCurrent()) return
  const [{ onPhones }, kit] = [run, findCrowdGame(gameId)?.kit]
  const early: Parameters<GameWindow['post']>[0][] = []
  run.sounds = kit ? createGameSoundPlayer(kit) : null
  run.sounds?.setMuted(getState().cgSoundMuted)
  passingSound.join({ gameAudio: true })
  const bridge = (run.bridge = new GameHostBridge({
    gameId,
    settings,
    watchesStart: url !== null,
    toScreen: (message) => (run.window ? run.window.post(message) : void early.push(message)),
    relay: onPhones && {
      epoch: onPhones.epoch,
      async send(what, body) {
        if (run.hasLeftSession) return
        await relayCalls[what](sessionAccess(onPhones.sessionId), body)
        if (isCurrent() && getState().cgNote.startsWith(BEHIND)) setState({ cgNote: '' })
      },
    },
    onNews: takeNews,
    onSound: (cue, args) => run.sounds?.play(cue, args),
    onRelayError(error) {
      setState({ cgNote: `${BEHIND} ${errorText(error)}` })
      const status = statusOf(error)
      return status === 0 || status >= 500
    },
  }))
  bridge.hostEvent({ type: 'game-roster', epoch: onPhones?.epoch, players })
  const { width, height } = useEditorStore.getState().ctrlActiveRenderState ?? { width: 1920, height: 1080 }
  const events = { onMessage: bridge.fromScreen, onReady: bridge.screenReady, onClosed: () => isCurrent() && cgClose() }
  run.window = await openGameWindow({ gameUrl: url, gameId, raster: { width, height } }, events)
  if (!isCurrent()) return
  for (const message of early) run.window.post(message)
  if (getState().cgWindowVisible) run.window.setVisible?.(true)
  setState({ cgStatus: onPhones ? 'live' : 'screen-only', cgNote: note, liveSource: run.window.liveSource })
  showAnew(slideId)
  if (run.window.liveSource) void listenToWindow(run, run.window.liveSource)
  if (run.hasConnected) cgHandleReconnect()
}
async function listenToWindow(run: Run, source: string): Promise<void> {
  const sound = await tapGameWindowSound(source)
  if (current !== run) return sound?.stop()
  run.windowSound = sound
  sound?.setMuted(getState().cgSoundMuted)
}

export function cgOpen(request: GameRequest): void {
  cgClose()
  const run = (current = {})
  setState({ activeCrowdGame: request, cgStatus: 'opening' })
  const failed = (error: unknown) => {
    if (current !== run) return
    cgClose()
    setState({ cgStatus: 'error', cgError: errorText(error) })
  }
  inTurn(() => open(run, request).catch(failed))
}
export function cgClose(): void {
  const [run, { activeCrowdGame: game, liveSource }] = [current, getState()]
  current = null
  setState(noGame)
  if (!run) return
  run.bridge?.dispose()
  run.sounds?.end()
  run.windowSound?.stop()
  passingSound.join({ gameAudio: false })
  if (liveSource) showAnew(game?.slideId)
  inTurn(async () => {
    await run.window?.close().catch(() => {})
    if (!run.onPhones || !isStillLive(run.onPhones.sessionId)) return
    await crowdGameClose(sessionAccess(run.onPhones.sessionId), { epoch: run.onPhones.epoch }).catch((error: unknown) =>
      console.warn('[crowdGame] close on Orvane failed:', error),
    )
  })
}

export function cgCommand(commandId: string): void {
  if (consolePorts.relay({ id: 'ov_game_command', args: { commandId } })) return
  if (getState().cgHostCommands.some(({ id, enabled }) => id === commandId && enabled))
    current?.bridge?.command(commandId)
}
export function cgUpdateSettings(settings: unknown): void {
  setState(({ activeCrowdGame: game }) => ({ activeCrowdGame: game && { ...game, settings } }))
  current?.bridge?.updateSettings(settings)
}
export function cgSetWindowVisible(cgWindowVisible: boolean): void {
  setState({ cgWindowVisible })
  current?.window?.setVisible?.(cgWindowVisible)
}
export function cgSetSoundMuted(isMuted: boolean): void {
  setState({ cgSoundMuted: isMuted })
  current?.sounds?.setMuted(isMuted)
  current?.windowSound?.setMuted(isMuted)
}

/** The session is over, or another machine hosts it now. */
export function cgHandleSessionEnd(): void {
  if (!current?.onPhones || getState().cgStatus !== 'live') return
  current.hasLeftSession = true
  setState({ cgStatus: 'screen-only', cgNote: 'Phones have left the game. It is running on screen only.' })
}
export const cgHandleHostEvent = (event: unknown): void => current?.bridge?.hostEvent(event)
/** The session's connection is up, for the first time or again. A game that ran without it starts over for the phones. */
export function cgHandleReconnect(): void {
  const { activeCrowdGame: game, cgStatus } = getState()
  if (!game || !current || !isSessionLive()) return
  if (cgStatus === 'opening') return void (current.hasConnected = true)
  const { sessionId } = liveAccess()
  if (current.hasLeftSession && current.onPhones?.sessionId === sessionId && !isViewer()) {
    current.hasLeftSession = false
    setState({ cgStatus: 'live', cgNote: '' })
  }
  if (current.onPhones?.sessionId === sessionId)
    crowdGameHostSubscribe(sessionAccess(sessionId)).catch((error: unknown) =>
      setState({ cgNote: `Phones' picks may not reach the game: ${errorText(error)}` }),
    )
  else if (sessionId !== offeredTo) cgOpen(game)
}
