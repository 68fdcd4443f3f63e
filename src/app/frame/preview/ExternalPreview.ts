import { noGraphicsTexts } from '../../../ui/preview/RenderEngineFallback.tsx'
import { getActiveCanvasSize } from '../../../hooks/editorStore/canvasSize.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { RenderEngine } from '../../../renderer/engine/RenderEngine.ts'
import { FrameStatistics, previewWindowBox, rateColor } from '../../../ui/preview/frameStatistics.ts'
import { elementOf, showStatistic, writePreviewPage } from './previewPage.ts'

interface Design {
  width: number
  height: number
}
interface Running {
  engine: RenderEngine
  end(): void
}
const windowName = 'hesk-editor-preview'
const barPx = 36
const statisticsEvery = 30
/** A graphics driver that fails sooner would only make the picture flicker. */
const steadyAfterMs = 20_000

let page: Window | null = null
let running: Running | null = null

const isOpen = (): boolean => page !== null && !page.closed
function tearDown(): void {
  const ended = running
  running = null
  ended?.end()
  if (ended) void ended.engine.destroy()
}

function fit(canvas: HTMLCanvasElement, { width, height }: Design): void {
  const factor = Math.min(page!.innerWidth / width, (page!.innerHeight - barPx) / height) * 0.95
  canvas.style.width = `${Math.round(width * factor)}px`
  canvas.style.height = `${Math.round(height * factor)}px`
}

function gpuName(canvas: HTMLCanvasElement): string {
  const context = canvas.getContext('webgl2') ?? canvas.getContext('webgl')
  const info = context?.getExtension('WEBGL_debug_renderer_info')
  const name = info && (context!.getParameter(info.UNMASKED_RENDERER_WEBGL) as string)
  return name?.split(',')[0]!.trim().slice(0, 24) || 'WebGL'
}

async function renderDesign(engine: RenderEngine, statistics: FrameStatistics): Promise<void> {
  const state = useEditorStore.getState()
  const { layers, backgroundColor, backgroundEnabled, backgroundUrl } = state
  const startedAt = performance.now()
  const sourceCanvasSize = getActiveCanvasSize(state)
  await engine.render(layers, { backgroundColor, backgroundEnabled, backgroundUrl, sourceCanvasSize })
  statistics.renderMs = performance.now() - startedAt
  statistics.layerCount = layers.length
}

function showStatistics(engine: RenderEngine, statistics: FrameStatistics, gpu: string): void {
  if (elementOf(page!, 'stats').hidden) return
  const rate = statistics.framesPerSecond()
  showStatistic(page!, 'fps', rate?.toFixed(1) ?? '--', rate === null ? '' : rateColor(rate))
  showStatistic(page!, 'render', `${statistics.renderMs.toFixed(1)} ms`)
  showStatistic(page!, 'layers', String(statistics.layerCount))
  showStatistic(page!, 'textures', String(engine.getTextureCacheSize()))
  showStatistic(page!, 'gpu', gpu)
}

/** Renders when the design changed, else shows the last frame again. Answers how to end it. */
function runFrames(engine: RenderEngine, canvas: HTMLCanvasElement, takeSize: () => void): () => void {
  const own = page!
  const statistics = new FrameStatistics()
  const gpu = gpuName(canvas)
  let isDirty = true
  let isRendering = false
  let request = 0
  const stopListening = useEditorStore.subscribe((state, before) => {
    if (!isOpen()) return tearDown()
    if (state.renderVersion !== before.renderVersion) isDirty = true
  })
  const frame = (now: number) => {
    if (!isOpen()) return tearDown()
    if (isDirty && !isRendering) {
      isDirty = false
      isRendering = true
      takeSize()
      renderDesign(engine, statistics)
        .catch((error: unknown) => console.error('[ExternalPreview] Render failed:', error))
        .finally(() => (isRendering = false))
    } else engine.present()
    statistics.addFrame(now)
    if (statistics.frames % statisticsEvery === 0) showStatistics(engine, statistics, gpu)
    request = own.requestAnimationFrame(frame)
  }
  request = own.requestAnimationFrame(frame)
  return () => {
    stopListening()
    own.cancelAnimationFrame(request)
  }
}

function showFallback(design: Design): void {
  if (!isOpen()) return
  const { document } = page!
  const message = document.createElement('div')
  message.id = 'message'
  message.setAttribute('role', 'alert')
  for (const text of noGraphicsTexts) message.append(Object.assign(document.createElement('p'), { textContent: text }))
  const retry = Object.assign(document.createElement('button'), { type: 'button', textContent: 'Retry' })
  retry.addEventListener('click', () => void startEngine(design), { once: true })
  message.append(retry)
  elementOf(page!, 'container').replaceChildren(message)
}

async function startEngine(design: Design): Promise<void> {
  tearDown()
  const own = page!
  const engine = new RenderEngine()
  const backgroundColor = useEditorStore.getState().backgroundColor ?? 0
  try {
    const resolution = own.devicePixelRatio || 1
    await engine.init({ ...design, backgroundColor, antialias: true, resolution, surface: 'preview' })
  } catch (error) {
    console.error('[ExternalPreview] Failed to init RenderEngine:', error)
    void engine.destroy()
    if (page === own) showFallback(design)
    return
  }
  // Closed and opened again meanwhile: the new window has an engine of its own.
  if (page !== own) return void engine.destroy()
  const canvas = engine.getCanvas()
  if (!canvas || !isOpen()) {
    void engine.destroy()
    return showFallback(design)
  }
  let shown = design
  const refit = () => fit(canvas, shown)
  /** The next slide, or the same one in another format, may have another size. */
  const takeSize = () => {
    const { width, height } = getActiveCanvasSize(useEditorStore.getState())
    if (width === shown.width && height === shown.height) return
    shown = { width, height }
    engine.resize(width, height)
    elementOf(own, 'size').textContent = `${width} × ${height}`
    refit()
  }
  elementOf(own, 'container').replaceChildren(canvas)
  refit()
  own.addEventListener('resize', refit)
  const endFrames = runFrames(engine, canvas, takeSize)
  const startedAt = performance.now()
  const restart = () => {
    if (running?.engine !== engine || !isOpen()) return
    if (performance.now() - startedAt > steadyAfterMs) return void startEngine(shown)
    tearDown()
    showFallback(shown)
  }
  // As after the machine's sleep. A frame may find out, and asks for the next one before it ends.
  engine.onDeviceLost(() => queueMicrotask(restart))
  running = {
    engine,
    end: () => {
      own.removeEventListener('resize', refit)
      endFrames()
    },
  }
}

function watchToggle(own: Window): void {
  const toggle = elementOf(own, 'stats-toggle')
  toggle.addEventListener('click', () => {
    const panel = elementOf(own, 'stats')
    panel.hidden = !panel.hidden
    toggle.ariaPressed = String(!panel.hidden)
  })
}

function closeWithEditor(): void {
  if (isOpen()) page!.close()
  tearDown()
}

/** The design on a second screen, as it is being edited. An open window comes to the front. */
export async function openExternalPreview(width: number, height: number): Promise<void> {
  if (isOpen()) return page!.focus()
  const { availWidth, availHeight, availLeft = 0, availTop = 0 } = screen as Screen & Partial<Record<string, number>>
  const free = { left: availLeft, top: availTop, width: availWidth, height: availHeight }
  const box = previewWindowBox({ width, height }, free)
  const features = Object.entries({ ...box, resizable: 'yes', scrollbars: 'no' }).map((pair) => pair.join('='))
  const own = window.open('', windowName, features.join(','))
  if (!own) return console.warn('[ExternalPreview] Popup blocked — allow popups for this site')
  page = own
  writePreviewPage(own.document, width, height)
  watchToggle(own)
  own.addEventListener('pagehide', () => {
    if (page !== own) return
    tearDown()
    page = null
  })
  window.addEventListener('pagehide', closeWithEditor)
  await startEngine({ width, height })
}
