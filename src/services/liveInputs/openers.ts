import type { LiveInputFrame, LiveInputState } from '../../../bridge/areas/liveInputs.ts'
import { gameInputKey } from '../../../bridge/gameSource.ts'
import { guestInputKey, parseGuestSlotAddress } from '../../../bridge/guestSlots.ts'
import type { LiveInputStatus, VideoInputConfig } from '../../fills/liveInput.ts'
import { currentWindowRole } from '../app/windowRole.ts'
import { createFrameStream, videoFrameOf } from './frameStream.ts'
import { guestInputStatus } from './guestTexts.ts'

export interface InputReport {
  status: LiveInputStatus
  message?: string
  /** Not even its last picture may stay. */
  hidesPicture?: boolean
}
export interface OpenedInput {
  stream: MediaStream
  close(): void
}
export interface Opening {
  config: VideoInputConfig | null
  report: (state: InputReport) => void
  /** It has ended, and must be opened anew. */
  lost: () => void
}
export type Opener = (source: string, opening: Opening) => Promise<OpenedInput>

function bridgeFor(what: string) {
  const liveInputs = globalThis.desktopAPI?.liveInputs
  if (!liveInputs) throw new Error(`${what} the desktop app (no main-process bridge)`)
  return liveInputs
}

/** By a camera's id, those that were there beside it: twins have one name, and none of them stands in for another. */
const seenBeside = new Map<string, Set<string>>()
function findCamera(cameras: MediaDeviceInfo[], source: string, label: unknown): MediaDeviceInfo | undefined {
  const others = seenBeside.get(source) ?? new Set()
  const itself = cameras.find(({ deviceId }) => deviceId === source)
  if (!itself) return cameras.find((one) => one.label === label && !others.has(one.deviceId))
  for (const { deviceId } of cameras) if (deviceId !== source) others.add(deviceId)
  seenBeside.set(source, others)
  return itself
}

const openWebcam: Opener = async (source, { config, report, lost }) => {
  const { mediaDevices } = navigator as Partial<Navigator>
  if (!mediaDevices) throw new Error('mediaDevices unavailable')
  const label = config?.kind === 'webcam' && config.opts.label
  const cameras = (await mediaDevices.enumerateDevices().catch(() => [])).filter(({ kind }) => kind === 'videoinput')
  const exact = findCamera(cameras, source, label)?.deviceId ?? source
  const video = { ...(exact && { deviceId: { exact } }), width: { ideal: 1920 }, height: { ideal: 1080 } }
  const stream = await mediaDevices.getUserMedia({ video, audio: false }).catch((error: Error) => {
    throw ['NotFoundError', 'OverconstrainedError'].includes(error.name) ? new Error('camera not found') : error
  })
  const track = stream.getVideoTracks()[0]!
  track.addEventListener('ended', lost)
  track.addEventListener('mute', () => report({ status: 'offline', message: 'signal muted' }))
  track.addEventListener('unmute', () => report({ status: 'live' }))
  return { stream, close: () => track.stop() }
}

interface Relay<State> {
  onFrame(listener: (frame: LiveInputFrame) => void): () => void
  onState(listener: (state: State) => void): () => void
  ack(inputKey: string, seq: number): void
}
/** A stream of the frames that the host pushes under this key. `onState` answers whether they are shown from now on. */
function receive<State extends LiveInputState>(
  relay: Relay<State>,
  key: string,
  onState: (state: State) => boolean,
  unsubscribe: () => Promise<void>,
): OpenedInput {
  const frames = createFrameStream()
  let isShown = true
  async function show(frame: LiveInputFrame): Promise<void> {
    try {
      const picture = isShown && (await videoFrameOf(frame))
      if (picture && isShown) frames.push(picture)
      else if (picture) picture.close()
    } finally {
      // Only now: who can't keep up gets fewer.
      relay.ack(key, frame.seq)
    }
  }
  const ends = [
    relay.onState((state) => {
      if (state.inputKey === key) isShown = onState(state)
    }),
    relay.onFrame((frame) => {
      if (frame.inputKey === key) void show(frame)
    }),
  ]
  return {
    stream: frames.stream,
    close() {
      for (const end of ends) end()
      frames.close()
      unsubscribe().catch(() => {})
    },
  }
}

const openDisplay: Opener = async (source, { config, lost }) => {
  const { display, listSources } = bridgeFor('Screen capture needs')
  const name = config?.kind === 'display' && config.opts.sourceName
  const sources = await listSources({ thumbnailWidth: 0 })
  const id = (sources.find((one) => one.id === source) ?? sources.find((one) => one.name === name))?.id
  if (!id) throw new Error('signal lost')
  return new Promise((resolve, reject) => {
    let isStarted = false
    const refuse = (error: Error) => {
      input.close()
      reject(error)
    }
    const onState = ({ state }: LiveInputState) => {
      isStarted ||= state === 'live'
      if (state === 'live') resolve(input)
      else if (state === 'ended' && isStarted) lost()
      else if (state === 'ended') refuse(new Error('signal lost'))
      return true
    }
    const input = receive(display, `display:${id}`, onState, () => display.unsubscribe(id))
    display.subscribe(id).catch(refuse)
  })
}

const openNdiReceiveInput: Opener = async (sourceName, { report }) => {
  const { ndi } = bridgeFor('NDI receive needs')
  const onState = ({ state }: { state: string }) => {
    if (state === 'live') report({ status: 'live' })
    if (state === 'no-frames') report({ status: 'offline', message: 'no frames from NDI source' })
    return true
  }
  const input = receive(ndi, `ndi:${sourceName}`, onState, () => ndi.unsubscribe(sourceName))
  ndi.subscribe(sourceName).catch(() => onState({ state: 'no-frames' }))
  return input
}

const openGuestInput: Opener = async (address, { report }) => {
  const { guest } = bridgeFor('Live guests need')
  const { sessionCode, slot } = parseGuestSlotAddress(address) ?? {}
  if (!sessionCode || !slot) throw new Error(`Not a guest slot address: ${address}`)
  let wasDropped = false
  const subscribe = () => guest.subscribe(sessionCode, slot).catch(() => report(guestInputStatus('dropped')))
  const onState = ({ state, admittedAt }: { state: string; admittedAt: number | null }) => {
    // A slot that was closed has forgotten who watched it, and the next guest gets the same one.
    if (wasDropped && state !== 'dropped') void subscribe()
    wasDropped = state === 'dropped'
    const isInLobby = admittedAt === null && state === 'connected' && currentWindowRole().role !== 'main'
    const told = guestInputStatus(isInLobby ? 'waiting' : state)
    report(told)
    return !told.hidesPicture
  }
  const input = receive(guest, guestInputKey(sessionCode, slot), onState, () => guest.unsubscribe(sessionCode, slot))
  void subscribe()
  return input
}

const openGameFrameInput: Opener = async (source, { report }) => {
  const { game } = bridgeFor('A live game needs')
  const key = gameInputKey(source)
  // The bridge measures by it how a direct capture keeps up.
  const gameElement = Object.assign(document.createElement('video'), { muted: true, autoplay: true })
  if (!game.attach(key, gameElement)) throw new Error('This window cannot play a live game — the fill shows its poster')
  const onState = (state: string) => {
    if (state === 'live') report({ status: 'live' })
    else if (state === 'stalled') report({ status: 'offline', message: 'the game window stopped sending frames' })
    else report({ status: 'offline', hidesPicture: true })
  }
  const stop = game.onState(({ inputKey, state }) => inputKey === key && onState(state))
  game.subscribe(source).catch(() => onState('closed'))
  return {
    stream: gameElement.srcObject as MediaStream,
    close() {
      stop()
      game.detach(key)
      gameElement.srcObject = null
      game.unsubscribe(source).catch(() => {})
    },
  }
}

/** By protocol. Higher floors add theirs. */
export const liveInputOpeners: Partial<Record<string, Opener>> = {
  webcam: openWebcam,
  display: openDisplay,
  ndi: openNdiReceiveInput,
  guest: openGuestInput,
  game: openGameFrameInput,
}
