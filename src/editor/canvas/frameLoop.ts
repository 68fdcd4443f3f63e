import { buildResolverContext } from '../../hooks/editorStore/resolverContext.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { advanceClocks } from '../../presenting/output/pageClocks.ts'
import { collectVideoFills } from '../../renderer/engine/mediaContinuity.ts'
import type { RenderEngine } from '../../renderer/engine/RenderEngine.ts'
import { rendererPorts } from '../../renderer/ports.ts'
import { videoManager } from '../../renderer/video/VideoManager.ts'
import { outputDemandGate } from '../../services/providers/outputDemandGate.ts'
import { dragOverlay } from './dragOverlay.ts'
import { withPreviews } from './livePreviews.ts'
import { maskStrokeOverlay, withPendingMaskStroke } from './maskStrokeOverlay.ts'
import { triedTemplate } from './templatePreview.ts'

const timing = {
  /** What moves by itself is looked for this long after the last change, then only at each heartbeat. */
  awakeMs: 500,
  heartbeatMs: 1000,
}
/** What failed so often in a row is drawn again only after the next change. */
const mostFailures = 5

const report = (error: unknown) => console.error('Drawing the slide failed:', error)

interface Transform {
  kind: string
  layerIds: readonly string[]
}
const nobody: ReadonlySet<string> = new Set()

/** Everything that a full render depends on. */
const sceneInputs = (state: EditorState, engine: RenderEngine): readonly unknown[] => [
  state.layers,
  triedTemplate.get(),
  state.editingLayerIds,
  state.transformInProgress,
  state.previewBuildStep,
  state.previewLayerState,
  state.previewLayerStates,
  state.previewTextStyle,
  state.previewStyleOverlay,
  state.backgroundColor,
  state.backgroundEnabled,
  state.backgroundUrl,
  buildResolverContext(state),
  dragOverlay.getRevision(),
  engine.currentResolution,
  // Another size empties the surface.
  engine.getCanvas()?.width,
  engine.getCanvas()?.height,
  rendererPorts.values.revision(),
  rendererPorts.liveInputs.revision(),
]
interface PerfCounters {
  rafCalls?: number
  rafIdle?: number
  rafDirty?: number
  idleFrameTimes?: number[]
  /** Of the canvas's own elements. */
  chromeRenders?: number
}
const perfCounters = () => (globalThis as { __perfCounters?: PerfCounters }).__perfCounters

/** For whoever measures the editor from its console: counts only once the page has been given `__perfCounters`. */
function countFrame(isDrawn: boolean, startMs: number): void {
  const counters = perfCounters()
  if (!counters) return
  for (const name of ['rafCalls', isDrawn ? 'rafDirty' : 'rafIdle'] as const) counters[name] = (counters[name] ?? 0) + 1
  if (!isDrawn) (counters.idleFrameTimes ??= []).push(performance.now() - startMs)
}

export function countChromeRender(): void {
  const counters = perfCounters()
  if (counters) counters.chromeRenders = (counters.chromeRenders ?? 0) + 1
}

const differ = (a: readonly unknown[], b: readonly unknown[]) => a.some((value, index) => value !== b[index])

function renderScene(engine: RenderEngine, state: EditorState): Promise<void> {
  const transform = state.transformInProgress as Transform | null
  engine.resolverCtx = buildResolverContext(state)
  const stroke = maskStrokeOverlay.get()
  const tried = triedTemplate.get()
  const layers = tried?.layers ?? withPreviews(dragOverlay.applyToAll(state.layers), state)
  return engine.render(withPendingMaskStroke(layers, stroke), {
    ...(stroke && { embeddedMaskStroke: true }),
    backgroundColor: state.backgroundColor,
    backgroundEnabled: state.backgroundEnabled,
    backgroundUrl: state.backgroundUrl,
    ...(tried?.backgroundColor && {
      backgroundColor: tried.backgroundColor,
      backgroundEnabled: tried.backgroundColor !== 'transparent',
      backgroundUrl: null,
    }),
    editingLayerIds: state.editingLayerIds,
    resizingLayerIds: transform?.kind === 'resize' ? new Set(transform.layerIds) : nobody,
    buildStep: state.previewBuildStep,
    sourceProjectPath: state.currentProjectPath,
  })
}

/** Onto the mask's own picture where that is possible; else the layer is built anew with the stroke in it. */
function showMaskStroke(engine: RenderEngine, state: EditorState): boolean {
  const pending = maskStrokeOverlay.get()
  if (!pending || engine.previewMaskStroke(pending.layerId, pending.stroke, pending.bounds)) {
    engine.present()
    return true
  }
  void renderScene(engine, state).catch(report)
  return false
}

/**
 * Draws the slide whenever it changed, and paints it anew while something on it moves by itself. It asks for frames only
 * then: an editor at rest draws nothing.
 */
export function startFrameLoop(engine: RenderEngine): () => void {
  let drawn: readonly unknown[] = []
  /** The newest drawing failed, and the canvas shows an older one. At once it would only fail again, frame after frame. */
  let drawAgainAt = Infinity
  let failures = 0
  let painted = 0
  let strokeRevision = maskStrokeOverlay.getRevision()
  let request = 0
  let awakeUntil = 0
  const wake = () => {
    awakeUntil = performance.now() + timing.awakeMs
    request ||= requestAnimationFrame(frame)
  }
  const draw = (state: EditorState, inputs: readonly unknown[]) => {
    drawn = inputs
    drawAgainAt = Infinity
    renderScene(engine, state).then(
      () => {
        failures = 0
      },
      (error: unknown) => {
        report(error)
        if (++failures < mostFailures && drawn === inputs) drawAgainAt = performance.now() + timing.heartbeatMs
      },
    )
  }
  const frame = () => {
    request = 0
    const now = performance.now()
    const state = useEditorStore.getState()
    const inputs = sceneInputs(state, engine)
    const moved = advanceClocks(now, [engine.effectClock, engine.generativeAnimator])
    if (differ(inputs, drawn) || !drawn.length || now >= drawAgainAt) {
      strokeRevision = maskStrokeOverlay.getRevision()
      draw(state, inputs)
      awakeUntil = now + timing.awakeMs
    } else if (strokeRevision !== maskStrokeOverlay.getRevision()) {
      const revision = maskStrokeOverlay.getRevision()
      if (showMaskStroke(engine, state)) strokeRevision = revision
      awakeUntil = now + timing.awakeMs
    } else if (moved !== painted) {
      engine.present()
      awakeUntil = now + timing.awakeMs
    }
    countFrame(awakeUntil === now + timing.awakeMs, now)
    painted = moved
    if (now < awakeUntil) request ||= requestAnimationFrame(frame)
  }
  // Not as a frame of the window: the browser would lay it out and composite it for nothing.
  const heartbeat = setInterval(() => {
    if (!request && !document.hidden) frame()
  }, timing.heartbeatMs)
  const stops = [
    useEditorStore.subscribe(wake),
    dragOverlay.subscribe(wake),
    maskStrokeOverlay.subscribe(wake),
    triedTemplate.subscribe(wake),
    outputDemandGate.onRepaint(wake),
    rendererPorts.video.onFrameUpdate(wake),
    () => clearInterval(heartbeat),
    () => cancelAnimationFrame(request),
  ]
  wake()
  return () => stops.forEach((stop) => stop())
}

/** Their end moves a presentation on that runs by itself, whoever looks at this window. */
function clipsOnAir(): ReadonlySet<string> {
  const { layers, overlayLayers = [] } = useEditorStore.getState().ctrlActiveRenderState
  return new Set(collectVideoFills([...layers, ...overlayLayers]).map(({ fillId }) => fillId))
}

export function pauseClipsWhileHidden(): () => void {
  const follow = () =>
    document.hidden ? videoManager.pauseForVisibility(clipsOnAir()) : videoManager.resumeForVisibility()
  document.addEventListener('visibilitychange', follow)
  return () => {
    document.removeEventListener('visibilitychange', follow)
    videoManager.resumeForVisibility()
  }
}
