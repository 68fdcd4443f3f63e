import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { consolePorts, tellAudience } from '../ports.ts'
import { useRemoteShow } from '../external/remoteShow.ts'
import { ctrlClearLayer } from '../tools/showTools.ts'
import { beginPress } from './activation.ts'
import { ovcClearOverlays, resetOverlays } from './overlays.ts'
import { postLiveSlide } from './repost.ts'
import { pauseClipsWithSound } from './videoTransport.ts'

const { getState, setState } = useEditorStore

async function show(kind: 'slide' | 'background' | 'all'): Promise<void> {
  const posted = postLiveSlide()
  // In the order of the presses: told later, a clear would overtake the next slide.
  setTimeout(() => tellAudience((audience) => audience.clear(kind)))
  await posted
}

/** The place in the presentation stays. */
async function clear(kind: 'slide' | 'all'): Promise<void> {
  if (consolePorts.relay({ id: `ov_clear_${kind}` })) return
  const gate = consolePorts.gates.mayClear()
  if (gate !== true && !(await gate)) return
  consolePorts.timeline.noteClear(kind)
  beginPress()
  if (kind === 'all') resetOverlays()
  setState({ ovcLiveSlide: null, ...(kind === 'all' && { ovcLiveBackground: null }) })
  if (kind === 'all') tellAudience((audience) => audience.hideJoinCode())
  await show(kind)
}

/** Takes the words off the screens; the carried background and the overlays stay. */
export const ovcClearSlide = (): Promise<void> => clear('slide')
/** Nothing is left on any screen. */
export const ovcClearAll = (): Promise<void> => clear('all')

export async function ovcClearBackground(): Promise<void> {
  if (consolePorts.relay({ id: 'ov_clear_background' }) || !getState().ovcLiveBackground) return
  setState({ ovcLiveBackground: null })
  await show('background')
}

export const clearsByKind = {
  all: ovcClearAll,
  slide: ovcClearSlide,
  background: ovcClearBackground,
  overlays: () => ovcClearOverlays(),
  audio: async () => pauseClipsWithSound(getState().ctrlActiveRenderState),
}
export type ClearKind = keyof typeof clearsByKind

/** For every clear that an operator asks for, by whichever button or key: a recording of the timing must hear of it. */
export async function ovcRunClear(kind: ClearKind): Promise<void> {
  if (!Object.hasOwn(clearsByKind, kind)) throw new Error('It does not say what to clear.')
  consolePorts.timeline.noteClearCommand(kind)
  const layer = kind === 'background' ? 'media' : kind
  if (useRemoteShow.getState().isExternal) void ctrlClearLayer(layer)
  else consolePorts.runsheet.noteClear(layer)
  await clearsByKind[kind]()
}
