import { isInDialog, isTyping } from '../../app/index.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'

const directions: Record<string, readonly [x: number, y: number]> = {
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
}
const farStep = 10
const toolLetters: Record<string, string> = { v: 'select', t: 'text', h: 'pan' }

function takeTool(letter: string): boolean {
  const tool = toolLetters[letter.toLowerCase()]
  const state = useEditorStore.getState()
  if (!tool || !state.activeSlideId) return false
  state.setActiveTool(tool)
  return true
}

function letGo(): boolean {
  const state = useEditorStore.getState()
  if (state.activeTool !== 'select') state.setActiveTool('select')
  else if (state.selectedLayerIds.length) state.deselectAll()
  else return false
  return true
}

/** Keys that act on what is chosen and would only crowd the menus. */
export function handleCanvasKey(event: KeyboardEvent): boolean {
  const { key, target, shiftKey, ctrlKey, metaKey, altKey } = event
  if (isTyping(target) || isInDialog(target) || ctrlKey || metaKey || altKey) return false
  if (key === 'Escape') return letGo()
  if (takeTool(key)) return true
  const state = useEditorStore.getState()
  // With nothing chosen, the key goes to the next control as everywhere.
  if (key === 'Tab' && state.selectedLayerIds.length && target === document.body) {
    state.selectNextLayer(shiftKey)
    return true
  }
  const direction = directions[key]
  if (!direction || !state.selectedLayerIds.length || state.activeMode.kind === 'path') return false
  const step = shiftKey ? farStep : 1
  state.moveSelectedLayers(direction[0] * step, direction[1] * step)
  return true
}
