import { join } from 'node:path'
import type { GameVideo } from '../../bridge/areas/liveInputs.ts'
import { desktopApi, internalApi } from '../../bridge/contract.ts'
import { gameActivationSource, gameInputKey } from '../../bridge/gameSource.ts'
import { makerAddresses, pickMakerSettings } from '../../bridge/makerServices.ts'
import { isAllowedGameUrl, isCrowdGameId, resolveCrowdGameUrl } from '../../src/content/games/crowdGameUrl.ts'
import { publishForAutomation } from '../automation/publish.ts'
import type { Host } from '../host.ts'
import { broadcastToAllWindows, sendIfAlive } from '../ipc/router.ts'
import { fitPicture } from '../orvane/fitPicture.ts'
import type { Win } from '../shell/shell.ts'
import { createGameFrameHub, GAME_CAPTURE_FPS } from './gameFrames.ts'
import {
  createGameVideoGovernor,
  createGameVideoStore,
  gameCaptureDisabled,
  gameDirectCaptureAvailable,
  GAME_VIDEO_WINDOW_MS,
  gameWindowContentSize,
  GAME_VIDEO_LONG_EDGE,
  normalizeGameRaster,
  type Raster,
} from './gameVideo.ts'

const { crowdGame } = desktopApi
const RESOLVE_WITHIN_MS = 10_000

interface Running {
  owner: Win
  gameUrl: string | null
  source: string | null
  requested: Raster | undefined
  /** Only where windows capture it themselves. */
  directMode: GameVideo['mode'] | null
  direct: Set<Win>
  judge: ReturnType<typeof createGameVideoGovernor>
  win: Win
  frames: ReturnType<typeof createGameFrameHub> | null
}

/** The one hidden window in which a crowd game runs. It belongs to the editor that opened it. */
class CrowdGameWindow {
  running: Running | null = null
  readonly video
  private readonly host: Host
  private activations = 0
  /** A page asks for its game before its window's opening has been answered. */
  opening: Promise<unknown> = Promise.resolve()

  constructor(host: Host) {
    this.host = host
    this.video = createGameVideoStore(join(host.launch.userDataFolder, 'game-video.json'))
  }

  async open(owner: Win, asked: { gameUrl?: unknown; gameId?: unknown; raster?: Raster }) {
    await this.close()
    const { shell, pageAddress } = this.host
    const { gameId, gameUrl, raster: requested } = asked
    const isCaptured = isCrowdGameId(gameId) && !gameCaptureDisabled(process.env)
    const source = isCaptured ? gameActivationSource(gameId, ++this.activations) : null
    const video = await this.video.get()
    const directMode = source && gameDirectCaptureAvailable(process.platform, process.env) ? video.mode : null
    const raster = normalizeGameRaster(requested, GAME_VIDEO_LONG_EDGE[directMode ?? '720p'])
    const size = gameWindowContentSize(raster, (await shell.displays()).find(({ primary }) => primary)?.scale ?? 1)
    const look = { title: 'Hesk Game', background: '#000000', show: false, focus: false }
    const win = await shell.open({ url: pageAddress('crowd-game'), bounds: size, ...look })
    await fitPicture(win, size)
    const frames = source ? createGameFrameHub(shell, win, source) : null
    const watched = { direct: new Set<Win>(), judge: createGameVideoGovernor() }
    this.running = {
      owner,
      gameUrl: isAllowedGameUrl(gameUrl) ? gameUrl : null,
      source,
      requested,
      directMode,
      win,
      frames,
      ...watched,
    }
    const end = () => void win.close(true)
    const ends = [owner.on('closed', end), owner.on('newPage', end)]
    win.on('navigate', () => false)
    win.on('crashed', end)
    win.on('closed', () => {
      for (const stop of ends) stop()
      frames?.close()
      if (this.running?.win !== win) return
      this.running = null
      sendIfAlive(owner, crowdGame.onClosed)
    })
    return { ok: true as const, liveSource: source, video }
  }
  close = async (): Promise<void> => {
    const win = this.running?.win
    this.running = null
    await win?.close(true)
  }

  /** A higher mode counts from the next game on. */
  async setVideo(state: GameVideo): Promise<GameVideo> {
    const { running } = this
    if (running?.source && running.directMode === '1080p' && state.mode === '720p') {
      running.directMode = '720p'
      broadcastToAllWindows(this.host.shell, internalApi.gameRecapture, { source: running.source })
    }
    await this.video.set(state)
    sendIfAlive(running?.owner ?? null, crowdGame.onVideo, state)
    return state
  }
  lowerRunningGame(windowId: number, { frames, gaps }: { frames: number; gaps: number }): Promise<GameVideo> {
    console.warn(
      `[crowdGame] game video lowered to 720p on this Mac: output window ${windowId} presented ${frames} game frames in ${GAME_VIDEO_WINDOW_MS / 1000} s at 1080p and ${gaps} came late`,
    )
    return this.setVideo({ mode: '720p', lowered: true })
  }
}

function resolveGame(gameId: unknown) {
  const own = process.env.HESK_GAMES_BASE_URL
  const baseUrl = own || makerAddresses(pickMakerSettings((name) => process.env[name])).audienceJoin
  const readJson = async (url: string) => {
    const answer = await fetch(url, { signal: AbortSignal.timeout(RESOLVE_WITHIN_MS) })
    return answer.ok ? answer.json() : null
  }
  return resolveCrowdGameUrl(gameId, { baseUrl, isLocal: Boolean(own), readJson })
}

function registerGamePicture({ router }: Host, games: CrowdGameWindow): void {
  const named = (source: string) => (games.running?.source === source ? games.running : null)
  const keyed = (inputKey: string) => (games.running?.frames?.inputKey === inputKey ? games.running : null)
  router.handle(internalApi.gameSubscribe, ({ win }, source) => {
    const game = named(source)
    game?.direct.delete(win)
    if (game) game.frames?.subscribe(win)
    else sendIfAlive(win, internalApi.gameState, { inputKey: gameInputKey(source), source, state: 'closed' })
  })
  router.handle(internalApi.gameUnsubscribe, ({ win }, source) => {
    named(source)?.direct.delete(win)
    named(source)?.frames?.unsubscribe(win)
  })
  router.listen(internalApi.gameAck, ({ win }, inputKey, seq) => keyed(inputKey)?.frames?.ack(win, seq))
  router.handle(internalApi.gameDirect, async ({ win }, source) => {
    const game = named(source)
    if (!game?.directMode) return null
    const directRaster = normalizeGameRaster(game.requested, GAME_VIDEO_LONG_EDGE[game.directMode])
    const mediaSourceId = await game.win.captureSource(win).catch(() => null)
    if (!mediaSourceId) return null
    game.direct.add(win)
    return { mediaSourceId, ...directRaster, fps: GAME_CAPTURE_FPS }
  })
  router.handle(desktopApi.liveInputs.game.audioSource, ({ win }, source) => {
    const game = named(source)
    return game?.owner === win ? game.win.captureSource(win).catch(() => null) : null
  })
  // The browser silences a window while its sound is taken, and ends that with the capture: the host holds nothing.
  router.handle(desktopApi.liveInputs.game.releaseAudio, () => {})
  router.listen(internalApi.gameHealth, ({ win }, inputKey, presented, late) => {
    const game = keyed(inputKey)
    const isJudged = game?.directMode === '1080p' && win !== game.owner && game.direct.has(win)
    const verdict = isJudged && game.judge(win.id, presented, late)
    if (verdict) void games.lowerRunningGame(win.id, verdict)
  })
}

function openToDriver({ launch }: Host, games: CrowdGameWindow): void {
  publishForAutomation(launch, {
    __heskE2EGameHub: {
      stats: () => games.running?.frames?.stats() ?? null,
      resetStats: () => games.running?.frames?.resetStats(),
      current: () => games.running?.source ?? null,
      videoHealth: () => games.running?.judge.health() ?? {},
      lowerVideo: () => games.lowerRunningGame(-1, { frames: 0, gaps: 0 }),
    },
  })
}

export function registerCrowdGameIpc(host: Host): void {
  const { router } = host
  const games = new CrowdGameWindow(host)
  const ownedBy = (win: Win) => (games.running?.owner === win ? games.running : null)
  const heldBy = (win: Win) => (games.running?.win === win ? games.running : null)
  const inTurn = <Answer>(step: () => Promise<Answer>): Promise<Answer> => {
    const done = games.opening.then(step)
    games.opening = done.catch(() => {})
    return done
  }
  host.atShutdown('window', games.close)
  router.handle(crowdGame.resolve, (_from, gameId) => resolveGame(gameId))
  router.handle(crowdGame.open, ({ win }, asked) => inTurn(() => games.open(win, asked ?? {})))
  router.handle(crowdGame.close, () => inTurn(games.close).then(() => ({ ok: true as const })))
  router.handle(crowdGame.getVideo, () => games.video.get())
  router.handle(crowdGame.setVideo, (_from, mode) =>
    mode === '1080p' || mode === '720p' ? games.setVideo({ mode, lowered: false }) : games.video.get(),
  )
  router.listen(crowdGame.setWindowVisible, ({ win }, isVisible) => {
    const shown = ownedBy(win)?.win
    ;(isVisible ? shown?.show({ focus: false }) : shown?.hide())?.catch(() => {})
  })
  router.listen(crowdGame.toScreen, ({ win }, message) =>
    sendIfAlive(ownedBy(win)?.win ?? null, crowdGame.screen.onMessage, message),
  )
  router.handle(crowdGame.screen.init, async ({ win }) => {
    await games.opening
    return { gameUrl: heldBy(win)?.gameUrl ?? null }
  })
  router.listen(crowdGame.screen.send, ({ win }, message) =>
    sendIfAlive(heldBy(win)?.owner ?? null, crowdGame.onFromScreen, message),
  )
  router.listen(crowdGame.screen.reportReady, ({ win }) => sendIfAlive(heldBy(win)?.owner ?? null, crowdGame.onReady))
  registerGamePicture(host, games)
  openToDriver(host, games)
}
