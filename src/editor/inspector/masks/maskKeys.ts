import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { nameOfKey } from '../../../ui/keys/chords.ts'

const { getState } = useEditorStore

export const brushSizes = [1, 2, 3, 5, 8, 12, 16, 20, 25, 30, 40, 50, 65, 80, 100, 125, 150, 200, 250, 300, 400, 500]
export const isMaskTool = (tool: string): boolean => tool.startsWith('mask-')
export const paintTools = { reveal: 'mask-brush', hide: 'mask-eraser' } as const

/** The pointer is lent for as long as Alt is held. A tool that is chosen meanwhile stays. */
function holdPointer(tool: string): void {
  const watch = new AbortController()
  const release = () => {
    watch.abort()
    if (getState().activeTool === 'select') getState().setActiveTool(tool)
  }
  window.addEventListener('keyup', ({ key }) => key === 'Alt' && release(), { capture: true, signal: watch.signal })
  window.addEventListener('blur', release, { signal: watch.signal })
  getState().setActiveTool('select')
}

function swapMode(): void {
  const { activeTool, maskBrushSettings } = getState()
  const mode = maskBrushSettings.mode === 'hide' ? 'reveal' : 'hide'
  getState().setMaskBrushSettings({ mode })
  if (activeTool !== 'mask-wand') getState().setActiveTool(paintTools[mode])
}

function brushChange(key: string) {
  const { size, hardness } = getState().maskBrushSettings
  if (key === '[') return { size: brushSizes.findLast((step) => step < size) ?? brushSizes[0]! }
  if (key === ']') return { size: brushSizes.find((step) => step > size) ?? brushSizes.at(-1)! }
  if (key === '{' || key === '}')
    return { hardness: Math.min(100, Math.max(0, Math.round(hardness * 100) + (key === '}' ? 10 : -10))) / 100 }
  return /^\d$/.test(key) ? { opacity: Number(key) / 10 || 1 } : null
}

/** The keys of the tools that paint a mask. False for every other key, and with any other tool. */
export function handleMaskKey(
  event: Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'altKey'> & { code?: string },
): boolean {
  const { key, ctrlKey, metaKey, altKey } = event
  const { activeTool } = getState()
  if (!isMaskTool(activeTool)) return false
  // The wand takes from its selection with Alt.
  if (key === 'Alt' && activeTool !== 'mask-wand') holdPointer(activeTool)
  if (ctrlKey || metaKey || altKey) return false
  const change = brushChange(key)
  if (change) getState().setMaskBrushSettings(change)
  else if (nameOfKey(event) === 'x') swapMode()
  else return false
  return true
}
