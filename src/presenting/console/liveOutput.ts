import { readPageSettings } from '../../../bridge/pageSettings.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { createLiveRenderer, type LiveRenderer } from '../output/liveRenderer.ts'

export const LIVE_OUTPUT_SURFACE = 'live-output'
/** The console shows the program small: at full size it would take the graphics card's time from the outputs. */
const CONSOLE_SHARE = 0.5

interface LiveOutput {
  renderer: LiveRenderer
  /** Holds the picture. Outside the page it rests. */
  frame: HTMLElement
}
let liveOutput: LiveOutput | null = null

function getLiveOutput(): LiveOutput {
  if (liveOutput) return liveOutput
  const frame = document.createElement('div')
  frame.style.cssText = 'position:absolute;inset:0'
  const renderer = createLiveRenderer({
    states: { get: () => useEditorStore.getState().ctrlActiveRenderState, subscribe: useEditorStore.subscribe },
    element: frame,
    resolution: readPageSettings(location.search).outputResolution * CONSOLE_SHARE,
    fps: 60,
    surface: LIVE_OUTPUT_SURFACE,
  })
  liveOutput = { renderer, frame }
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
