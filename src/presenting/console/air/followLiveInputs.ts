import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { setRendererFeeds } from '../../output/rendererFrameSource.ts'
import { repostLiveInputs } from './posting.ts'

/** The editor's own fills and the outputs learn of every change of an input. */
export function followLiveInputs(): void {
  useEditorStore.subscribe(({ ovcFeedRenderStates, videoInputs }, before) => {
    if (ovcFeedRenderStates === before.ovcFeedRenderStates && videoInputs === before.videoInputs) return
    setRendererFeeds(ovcFeedRenderStates)
    void repostLiveInputs()
  })
}
