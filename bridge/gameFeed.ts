import type { GameFeedState } from './areas/liveInputs.ts'
import { internalApi } from './contract.ts'
import { createGameFramePlayer, type GameFramePlayer, type GeneratedTrack } from './gamePlayer.ts'
import { gameInputKey } from './gameSource.ts'
import type { PageClient } from './pageClient.ts'

const GAME_CAPTURE_OPEN_TIMEOUT_MS = 5000

/** What the host offers when this window may capture the game's window itself. */
export interface DirectOffer {
  mediaSourceId: string
  width: number
  height: number
  fps: number
}
export type CaptureOpener = (constraints: MediaStreamConstraints) => Promise<MediaStream>

export const gameCaptureConstraints = (offer: DirectOffer): MediaStreamConstraints => ({
  audio: false,
  video: {
    mandatory: {
      chromeMediaSource: 'tab',
      chromeMediaSourceId: offer.mediaSourceId,
      maxWidth: offer.width,
      maxHeight: offer.height,
      maxFrameRate: offer.fps,
    },
  } as MediaTrackConstraints,
})

const stopTracks = (stream: MediaStream, but?: MediaStreamTrack) => {
  for (const track of stream.getTracks()) if (track !== but) track.stop()
}

/** The capture's picture; null when it fails or takes too long. One that opens later is stopped at once. */
export async function openDirect(
  offer: DirectOffer,
  openCapture: CaptureOpener,
  withinMs: number,
): Promise<MediaStreamTrack | null> {
  let late = false
  let timer: ReturnType<typeof setTimeout> | undefined
  const tooLate = new Promise<null>((resolve) => {
    timer = setTimeout(() => {
      late = true
      resolve(null)
    }, withinMs)
  })
  const opened = openCapture(gameCaptureConstraints(offer)).then(
    (stream) => {
      if (!late) return stream
      stopTracks(stream)
      return null
    },
    () => null,
  )
  const stream = await Promise.race([opened, tooLate])
  clearTimeout(timer)
  const track = stream?.getVideoTracks()[0] ?? null
  if (stream) stopTracks(stream, track ?? undefined)
  return track
}

export interface GameTransportOptions {
  player: Pick<GameFramePlayer, 'attachTrack'>
  requestDirect(source: string): Promise<DirectOffer | null>
  subscribeHub(source: string): Promise<unknown>
  unsubscribe(source: string): Promise<unknown>
  openCapture: CaptureOpener
  openWithinMs?: number
}

/** Decides for each game whether this window captures it directly or takes frames from the host. */
export function createGameFrameTransport(options: GameTransportOptions) {
  const modes = new Map<string, 'direct' | 'hub'>()
  const pending = new Map<string, number>()
  let generation = 0

  const openTrack = async (source: string, stillWanted: () => boolean) => {
    try {
      const offer = await options.requestDirect(source)
      if (!offer || !stillWanted()) return null
      return await openDirect(offer, options.openCapture, options.openWithinMs ?? GAME_CAPTURE_OPEN_TIMEOUT_MS)
    } catch {
      return null
    }
  }
  return {
    async subscribe(source: string): Promise<'direct' | 'hub' | null> {
      const own = ++generation
      const isLatest = () => pending.get(source) === own
      pending.set(source, own)
      const track = await openTrack(source, isLatest)
      if (!isLatest()) {
        track?.stop()
        return null
      }
      pending.delete(source)
      if (track && options.player.attachTrack(gameInputKey(source), track)) {
        modes.set(source, 'direct')
        return 'direct'
      }
      track?.stop()
      modes.set(source, 'hub')
      await options.subscribeHub(source)
      return 'hub'
    },
    async unsubscribe(source: string): Promise<void> {
      pending.delete(source)
      modes.delete(source)
      await options.unsubscribe(source)
    },
    transport: (source: string) => modes.get(source) ?? null,
    /** A running capture keeps its old size after the game was made smaller: open it anew and swap it in. */
    async recapture(source: string): Promise<boolean> {
      const isDirect = () => modes.get(source) === 'direct' && !pending.has(source)
      if (!isDirect()) return false
      const track = await openTrack(source, isDirect)
      if (track && isDirect() && options.player.attachTrack(gameInputKey(source), track)) return true
      track?.stop()
      return false
    },
  }
}

interface TrackGenerator extends MediaStreamTrack {
  writable: WritableStream<VideoFrame>
}
function generateVideoTrack(): GeneratedTrack | null {
  const Generator = (globalThis as { MediaStreamTrackGenerator?: new (init: { kind: 'video' }) => TrackGenerator })
    .MediaStreamTrackGenerator
  if (!Generator) return null
  const track = new Generator({ kind: 'video' })
  const writer = track.writable.getWriter()
  return {
    track,
    write(makeFrame) {
      if (writer.desiredSize !== null && writer.desiredSize <= 0) return false
      const frame = makeFrame()
      writer.write(frame).catch(() => frame.close())
      return true
    },
  }
}

/** The `game` members of the bridge's live inputs. Nothing is made before a page asks for a game. */
export function createGameFeed(client: PageClient) {
  const stateListeners = new Set<(state: GameFeedState) => void>()
  const makeFeed = () => {
    const player = createGameFramePlayer({
      now: () => performance.now(),
      generateTrack: generateVideoTrack,
      makeStream: () => new MediaStream(),
      ack: (inputKey, seq) => client.send(internalApi.gameAck, [inputKey, seq]),
      onHealth: (inputKey, { frames, gaps }) => client.send(internalApi.gameHealth, [inputKey, frames, gaps]),
      onState(inputKey, state) {
        const news = { inputKey, source: inputKey.replace(/^game:/, ''), state }
        for (const listener of Array.from(stateListeners)) listener(news)
      },
    })
    const transport = createGameFrameTransport({
      player,
      requestDirect: (source) => client.request(internalApi.gameDirect, [source]) as Promise<DirectOffer | null>,
      subscribeHub: (source) => client.request(internalApi.gameSubscribe, [source]),
      unsubscribe: (source) => client.request(internalApi.gameUnsubscribe, [source]),
      openCapture: (constraints) => navigator.mediaDevices.getUserMedia(constraints),
    })
    client.subscribe(internalApi.gameFrame, (frame) => player.frame(frame as Parameters<typeof player.frame>[0]))
    client.subscribe(internalApi.gameRecapture, (push) => {
      const { source } = push as { source?: unknown }
      if (typeof source === 'string') void transport.recapture(source)
    })
    return { player, transport }
  }
  let made: ReturnType<typeof makeFeed> | undefined
  const feed = () => (made ??= makeFeed())

  return {
    async subscribe(source: string) {
      await feed().transport.subscribe(source)
    },
    unsubscribe: (source: string) => feed().transport.unsubscribe(source),
    attach: (inputKey: string, video: HTMLVideoElement) => feed().player.attach(inputKey, video),
    detach: (inputKey: string) => feed().player.detach(inputKey),
    onState(callback: (state: GameFeedState) => void) {
      const listener = (state: GameFeedState) => callback(state)
      stateListeners.add(listener)
      const end = client.subscribe(internalApi.gameState, (state) => callback(state as GameFeedState))
      return () => {
        stateListeners.delete(listener)
        end()
      }
    },
  }
}
