import { liveInputKeyOf } from '../../../fills/liveInput.ts'
import { listLiveInputs, resolveInputReference } from '../../../hooks/liveInputs/videoInputWatcher.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { OutputSlidePayload, SlideRenderState } from '../../../layers/renderState.ts'
import { liveInputKeysOfLayers } from '../../../services/liveInputs/posters.ts'

const keysOf = ({ layers, overlayLayers = [] }: SlideRenderState) => [
  ...liveInputKeysOfLayers([...layers, ...overlayLayers], resolveInputReference),
]

/** What an output must know of the live inputs in this picture; it has no store to ask. */
export function liveInputsOf(state: SlideRenderState): OutputSlidePayload['liveInputs'] {
  const keys = keysOf(state)
  if (!keys.length) return undefined
  const store = useEditorStore.getState()
  const feeds = Object.entries(store.ovcFeedRenderStates).filter(([id]) => keys.includes(`renderer:${id}`))
  const shown = new Set([...keys, ...feeds.flatMap(([, feed]) => keysOf(feed))])
  const configs = listLiveInputs(store).filter((input) => shown.has(liveInputKeyOf(input)))
  return { configs, feeds: Object.fromEntries(feeds) }
}
