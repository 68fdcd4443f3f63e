import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { consolePorts, tellAudience } from '../ports.ts'
import { beginPress } from './activation.ts'
import { resetOverlays } from './overlays.ts'
import { postLivePicture } from './repost.ts'

const { getState, setState } = useEditorStore

async function show(kind: 'slide' | 'background' | 'all'): Promise<void> {
  await postLivePicture()
  tellAudience((audience) => audience.clear(kind))
}

/** The place in the presentation stays. */
async function clear(kind: 'slide' | 'all'): Promise<void> {
  if (consolePorts.relay({ name: `ov_clear_${kind}` })) return
  const gate = consolePorts.gates.mayClear()
  if (gate !== true && !(await gate)) return
  consolePorts.timeline.noteClear(kind)
  beginPress()
  if (kind === 'all') resetOverlays()
  setState({ ovcLiveSlide: null, ...(kind === 'all' && { ovcLiveBackground: null }) })
  await show(kind)
}

/** Takes the words off the screens; the carried background and the overlays stay. */
export const ovcClearSlide = (): Promise<void> => clear('slide')
/** Nothing is left on any screen. */
export const ovcClearAll = (): Promise<void> => clear('all')

export async function ovcClearBackground(): Promise<void> {
  if (consolePorts.relay({ name: 'ov_clear_background' }) || !getState().ovcLiveBackground) return
  setState({ ovcLiveBackground: null })
  await show('background')
}
