import { initialConsoleDeck } from '../../../hooks/editorStore/consoleSlice.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { beginChange, ovcRerenderLiveSlide } from './activation.ts'
import { consolePorts } from '../ports.ts'
import { postRenderStateToOutputs } from './posting.ts'
import { buildClearedRenderState } from './renderStates.ts'

const { getState, setState } = useEditorStore

const tellAudience = (kind: 'slide' | 'background' | 'all') =>
  void Promise.resolve(consolePorts.audience.clear(kind)).catch(() => {})

/** The pictures that belong to what was on air. The place in the presentation stays. */
function withoutPictures() {
  const { ovcLivePreviews, ovcStagePreviews, ovcStageRenderStates, ovcFeedRenderStates } = initialConsoleDeck()
  return { ovcLivePreviews, ovcStagePreviews, ovcStageRenderStates, ovcFeedRenderStates, ovcLiveSlide: null }
}

async function mayClear(command: string): Promise<boolean> {
  if (consolePorts.relay({ name: command })) return false
  const gate = consolePorts.gates.mayClear()
  return gate === true || gate
}

/** Takes the words off the screens; the carried background stays. */
export async function ovcClearSlide(): Promise<void> {
  if (!(await mayClear('ov_clear_slide'))) return
  consolePorts.timeline.noteClear('slide')
  beginChange()
  const { layer } = getState().ovcLiveBackground ?? {}
  const cleared = buildClearedRenderState(getState(), layer ? [layer] : [])
  setState({ ...withoutPictures(), ctrlActiveRenderState: cleared })
  const posted = postRenderStateToOutputs(cleared, 'repour')
  tellAudience('slide')
  await posted
}

export async function ovcClearBackground(): Promise<void> {
  if (consolePorts.relay({ name: 'ov_clear_background' }) || !getState().ovcLiveBackground) return
  setState({ ovcLiveBackground: null })
  tellAudience('background')
  if (getState().ovcLiveSlide) return ovcRerenderLiveSlide()
  const cleared = buildClearedRenderState(getState(), [])
  setState({ ctrlActiveRenderState: cleared })
  await postRenderStateToOutputs(cleared, 'repour')
}

/** Nothing is left on any screen. */
export async function ovcClearAll(): Promise<void> {
  if (!(await mayClear('ov_clear_all'))) return
  consolePorts.timeline.noteClear('all')
  beginChange()
  const cleared = buildClearedRenderState(getState(), [])
  setState({
    ...withoutPictures(),
    ovcActiveOverlayIds: [],
    ovcOverlayLeaving: {},
    ovcLiveBackground: null,
    ctrlActiveRenderState: cleared,
  })
  const posted = postRenderStateToOutputs(cleared, 'detach')
  tellAudience('all')
  await posted
}
