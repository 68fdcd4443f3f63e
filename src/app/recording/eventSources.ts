import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { rendererPorts } from '../../renderer/ports.ts'
import { captureConsoleToTrace } from '../observability/consoleCapture.ts'
import type { SessionRecordingTrace } from '../../services/app/SessionRecordingTrace.ts'

type Detach = () => void

/** Counts, never words: enough to see what grew. */
function summarizeEditor() {
  const { editorMode, files, slides, layers, selectedLayerIds, historyStack } = useEditorStore.getState()
  return {
    editorMode,
    files: files.length,
    slides: slides.length,
    layers: layers.length,
    selected: selectedLayerIds.length,
    historySteps: historyStack.length,
  }
}

export function attachMemorySamples(trace: SessionRecordingTrace): Detach {
  const host = globalThis.desktopAPI
  if (!host?.onMemorySample) return () => {}
  host.setMemoryWatchdog(true)
  const end = host.onMemorySample(
    ({ totalMb, mainRssMb, byType }) =>
      trace.push({
        type: 'action',
        name: 'memory:sample',
        args: { totalMb, mainRssMb, byType, editor: summarizeEditor() },
      }),
    ({ growthMb, overMs }, { totalMb, byType }) =>
      trace.push({
        type: 'action',
        name: 'memory:growth',
        args: {
          growthMb,
          overSeconds: Math.round(overMs / 1000),
          totalMb,
          byType,
          census: {
            elements: document.querySelectorAll('*').length,
            canvases: document.querySelectorAll('canvas').length,
          },
          editor: summarizeEditor(),
        },
      }),
  )
  return () => {
    host.setMemoryWatchdog(false)
    end()
  }
}

/** Moments in which the window stood still. */
function attachLongTasks(trace: SessionRecordingTrace): Detach {
  const observer = new PerformanceObserver((list) => {
    for (const { entryType, duration, name } of list.getEntries())
      trace.push({ type: 'perf', kind: entryType, durationMs: Math.round(duration), name })
  })
  observer.observe({ entryTypes: ['longtask'] })
  return () => observer.disconnect()
}

async function attachPageChanges(trace: SessionRecordingTrace): Promise<Detach> {
  // Only a recording needs it.
  const { record } = await import('rrweb')
  const end = record({
    emit: ({ timestamp, type, data }) => trace.pushReplayEvent({ timestamp, type, data }),
    recordCanvas: false,
  })
  return () => end?.()
}

function attachModes(trace: SessionRecordingTrace): Detach {
  return useEditorStore.subscribe(({ editorMode }, before) => {
    if (editorMode !== before.editorMode) trace.push({ type: 'action', name: 'editor:mode', args: { editorMode } })
  })
}

/** What the engine notices by itself, such as slow passes and clips that fail: most recordings are made because of it. */
function attachEngineEvents(trace: SessionRecordingTrace): Detach {
  const before = rendererPorts.health
  rendererPorts.health = { record: (event, args) => trace.push({ type: 'action', name: `engine:${event}`, args }) }
  return () => void (rendererPorts.health = before)
}

/** Everything that a recording hears of; the answer ends all of it. */
export async function attachEventSources(trace: SessionRecordingTrace): Promise<Detach[]> {
  const pageChanges = await attachPageChanges(trace).catch((error: unknown) => {
    console.warn('[recording] page changes are not recorded', error)
    return () => {}
  })
  return [
    pageChanges,
    captureConsoleToTrace(trace),
    attachLongTasks(trace),
    attachMemorySamples(trace),
    attachModes(trace),
    attachEngineEvents(trace),
  ]
}
