import { readPageSettings } from '../../../../bridge/pageSettings.ts'
import { urgentWork } from '../../../hooks/editorStore/urgentWork.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { lacksGraphicsCard } from '../../../renderer/gpu/driver.ts'
import { rendererPorts } from '../../../renderer/ports.ts'
import { collectVideoFills } from '../../../renderer/engine/mediaContinuity.ts'
import { followRoom } from '../../output/clipsInStep.ts'
import { LIVE_OUTPUT_SURFACE } from '../../output/deviceRecovery.ts'
import { onNextProgram } from '../air/posting.ts'
import { createLiveRenderer, type LiveRenderer } from '../../output/liveRenderer.ts'

/** The console shows the program small: at full size it would take the graphics card's time from the outputs. */
const CONSOLE_SHARE = 0.5

/** Without a graphics card: about what an output needs for a slide that was prepared. */
const ROOM_FIRST_MS = 40

/** Thumbnails and exports draw between transitions, but a show that never rests must not hold them up for ever. */
const givingWay = { stepMs: 50, longestMs: 2000 }

interface LiveOutput {
  renderer: LiveRenderer
  /** Holds the picture. Outside the page it rests. */
  frame: HTMLElement
}
let liveOutput: LiveOutput | null = null

const watchers = new Set<symbol>()
const mirrors = new Set<(canvas: HTMLCanvasElement) => void>()

async function whenIdle({ isMoving }: LiveRenderer) {
  const startedAt = performance.now()
  const waitedMs = () => performance.now() - startedAt
  while (isMoving() && waitedMs() < givingWay.longestMs)
    await new Promise((resolve) => setTimeout(resolve, givingWay.stepMs))
  return { waitedMs: waitedMs(), gaveUp: isMoving() }
}

const programClips = {
  cueAt: () => useEditorStore.getState().ctrlActiveRenderState.cueAt,
  holds(fillId: string) {
    const { layers, overlayLayers = [] } = useEditorStore.getState().ctrlActiveRenderState
    return collectVideoFills([...layers, ...overlayLayers]).some((clip) => clip.fillId === fillId)
  },
}

/** The room has its picture first. */
function followProgram(listener: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const stop = useEditorStore.subscribe((state, before) => {
    if (state.ctrlActiveRenderState === before.ctrlActiveRenderState) return
    timer ??= setTimeout(() => {
      timer = undefined
      listener()
    }, urgentWork.lastsMs)
  })
  return () => {
    stop()
    clearTimeout(timer)
  }
}

function getLiveOutput(): LiveOutput {
  if (liveOutput) return liveOutput
  const frame = document.createElement('div')
  frame.style.cssText = 'position:absolute;inset:0'
  const renderer = createLiveRenderer({
    states: { get: () => useEditorStore.getState().ctrlActiveRenderState, subscribe: followProgram },
    element: frame,
    resolution: readPageSettings(location.search).outputResolution * CONSOLE_SHARE,
    fps: 60,
    surface: LIVE_OUTPUT_SURFACE,
    isWatchedElsewhere: () => watchers.size > 0,
    onPainted: (canvas) => mirrors.forEach((mirror) => mirror(canvas)),
  })
  liveOutput = { renderer, frame }
  urgentWork.lastsMs = lacksGraphicsCard() ? ROOM_FIRST_MS : 0
  followRoom(programClips)
  onNextProgram((next) => {
    if (frame.isConnected || watchers.size) renderer.prewarm(next).catch(() => {})
  })
  rendererPorts.liveOutput.whenIdle = () => whenIdle(renderer)
  return liveOutput
}

/** The editor window's one picture of the program. Starts once; fails when this machine can't draw. */
export const ensureLiveOutputRenderer = (): Promise<void> => getLiveOutput().renderer.start()
export const restartLiveOutputRenderer = (): Promise<void> => getLiveOutput().renderer.restart()

export function attachLiveOutputCanvas(element: HTMLElement): void {
  const { frame, renderer } = getLiveOutput()
  element.append(frame)
  renderer.refresh()
}
/** Only from where it is: another place may have taken it already. */
export function detachLiveOutputCanvas(element: HTMLElement): void {
  const { frame } = getLiveOutput()
  if (frame.parentElement === element) frame.remove()
}

/** Keeps the program drawn for somebody outside this window. Answers how they stop looking. */
export function registerLiveOutputVisibility(): () => void {
  const watcher = Symbol('watcher')
  watchers.add(watcher)
  ensureLiveOutputRenderer()
    .then(() => getLiveOutput().renderer.refresh())
    .catch((error: unknown) => console.error('[liveOutputRenderer] mirror stream failed to start:', error))
  return () => void watchers.delete(watcher)
}
/** Hands over every frame of the program as it is painted. Answers the end of it. */
export function mirrorLiveOutput(mirror: (canvas: HTMLCanvasElement) => void): () => void {
  mirrors.add(mirror)
  const stopWatching = registerLiveOutputVisibility()
  return () => {
    mirrors.delete(mirror)
    stopWatching()
  }
}
export const readLiveOutput = (read: (canvas: HTMLCanvasElement) => void): boolean =>
  liveOutput?.renderer.readPicture(read) ?? false
