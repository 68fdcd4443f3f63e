import type { Layer } from '../../layers/layer.ts'
import { mapLayerFills } from '../../layers/fillLists.ts'
import type { SlideRenderState } from '../../layers/renderState.ts'
import { createFrameStream } from '../../services/liveInputs/frameStream.ts'
import { liveInputOpeners, type Opener } from '../../services/liveInputs/openers.ts'
import { createRenderStates } from './renderStates.ts'

const feed = { fps: 30, longestEdge: 1280 }
let feeds: Record<string, SlideRenderState> = {}
const followers = new Set<() => void>()

/** What the renderers show, by their ids, for the fills that show a renderer. */
export function setRendererFeeds(states: Record<string, SlideRenderState>): void {
  feeds = states
  for (const follow of followers) follow()
}

/** A renderer inside a renderer shows its poster: it may well be the same one. */
const withoutFeeds = (layer: Layer): Layer =>
  mapLayerFills(layer, (fill) => {
    if (fill.video?.liveInput?.protocol !== 'renderer') return fill
    const { liveInput: _feed, ...poster } = fill.video
    return { ...fill, video: { ...poster, source: { kind: 'live-input', ref: { swatchId: 'none' } } } }
  })

const openRendererFrameSource: Opener = async (rendererId, { report }) => {
  const { createLiveRenderer } = await import('./liveRenderer.ts')
  const [states, frames] = [createRenderStates(), createFrameStream()]
  let shown: string | undefined
  const follow = () => {
    const state = feeds[rendererId]
    if (shown === (shown = JSON.stringify(state ?? null))) return
    states.set(state ? { ...state, layers: state.layers.map(withoutFeeds) } : null)
    report(
      state
        ? { status: 'live' }
        : { status: 'offline', message: 'render source has no picture yet', hidesPicture: true },
    )
  }
  follow()
  const { width = 1920, height = 1080 } = states.get() ?? {}
  const push = (canvas: HTMLCanvasElement) =>
    frames.push(new VideoFrame(canvas, { timestamp: performance.now() * 1e3 }))
  const renderer = createLiveRenderer({
    states,
    element: document.createElement('div'),
    resolution: Math.min(1, feed.longestEdge / Math.max(width, height)),
    fps: feed.fps,
    surface: 'feed',
    isFeed: true,
    isWatchedElsewhere: () => true,
    onPainted: push,
  })
  await renderer.start()
  followers.add(follow)
  follow()
  // A picture at rest is painted once, maybe before anybody plays the stream.
  const repeating = setInterval(() => renderer.refresh(), 1000)
  return {
    stream: frames.stream,
    close() {
      followers.delete(follow)
      clearInterval(repeating)
      frames.close()
      void renderer.stop()
    },
  }
}
liveInputOpeners['renderer'] = openRendererFrameSource
