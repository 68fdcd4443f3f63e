import { previewWindowBox } from '../../../ui/preview/frameStatistics.ts'
import { noGraphicsTexts } from '../../../ui/preview/RenderEngineFallback.tsx'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { ensureLiveOutputRenderer, mirrorLiveOutput } from './liveOutput.ts'

const styles = `
  body { margin: 0; height: 100vh; display: flex; flex-direction: column; overflow: hidden; background: #000000;
    color: #cccccc; font: 12px/1.4 system-ui, sans-serif; }
  header { flex: none; height: 36px; display: flex; align-items: center; justify-content: space-between;
    padding: 0 12px; background: #1a1a1c; }
  main { flex: 1; min-height: 0; display: grid; place-content: center; text-align: center; }
  canvas { position: absolute; top: 36px; left: 0; width: 100%; height: calc(100% - 36px); object-fit: contain; }
`
let page: Window | null = null
const listeners = new Set<() => void>()

export const isControlPreviewOpen = (): boolean => page !== null && !page.closed
export function onControlPreviewChange(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
function setPage(next: Window | null): void {
  page = next
  for (const listener of listeners) listener()
}

function make<Tag extends keyof HTMLElementTagNameMap>(tag: Tag, ...children: (Node | string)[]) {
  const element = page!.document.createElement(tag)
  element.append(...children)
  return element
}

async function startMirror(own: Window, main: HTMLElement, size: HTMLElement): Promise<void> {
  try {
    await ensureLiveOutputRenderer()
  } catch (error) {
    console.error('[ControlExternalPreview] live output renderer failed to start:', error)
    if (page !== own) return
    const retry = make('button', 'Retry')
    retry.addEventListener('click', () => void startMirror(own, main, size))
    return main.replaceChildren(...noGraphicsTexts.map((text) => make('p', text)), retry)
  }
  if (page !== own) return
  const mirror = Object.assign(make('canvas'), { id: 'live-mirror' })
  main.replaceChildren(mirror)
  const stop = mirrorLiveOutput((picture) => {
    const { width, height } = useEditorStore.getState().ctrlActiveRenderState
    size.textContent = `${width} × ${height}`
    // Setting the size also empties it.
    Object.assign(mirror, { width: picture.width, height: picture.height })
    mirror.getContext('2d')?.drawImage(picture, 0, 0)
  })
  own.addEventListener('pagehide', stop)
}

/** The program in a window for a second monitor. One that is open comes to the front. */
export function openControlPreviewWindow(): void {
  if (isControlPreviewOpen()) return page!.focus()
  const { availWidth, availHeight, availLeft = 0, availTop = 0 } = screen as Screen & Partial<Record<string, number>>
  const free = { left: availLeft, top: availTop, width: availWidth, height: availHeight }
  const box = previewWindowBox(useEditorStore.getState().ctrlActiveRenderState, free)
  const features = Object.entries({ ...box, resizable: 'yes', scrollbars: 'no' }).map((pair) => pair.join('='))
  const own = window.open('', 'hesk-editor-control-preview', features.join(','))
  if (!own) return console.warn('[ControlExternalPreview] Popup blocked — allow popups for this site')
  setPage(own)
  const [main, size] = [make('main'), make('span')]
  own.document.head.replaceChildren(make('title', 'Hesk Editor — Control Preview'), make('style', styles))
  own.document.body.replaceChildren(make('header', make('b', 'CONTROL PREVIEW — LIVE MIRROR'), size), main)
  const close = () => own.close()
  window.addEventListener('pagehide', close)
  own.addEventListener('pagehide', () => {
    window.removeEventListener('pagehide', close)
    if (page === own) setPage(null)
  })
  void startMirror(own, main, size)
}
