import { isInDialog, isEditableTarget } from '../../ui/keys/keyRouter.ts'
import { matchesKeys, nameOfKey } from '../../ui/keys/chords.ts'
import { runCommand } from '../../ui/commands/registry.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { penDraftOverlay } from '../../geometry/penDraft.ts'
import { handleMaskKey } from '../inspector/masks/maskKeys.ts'
import { pixelSelectionStore } from './areas/pixelSelection.ts'
import { openLayerMode } from './modes/useModeLayer.ts'
import { finishPen, isPenDrawing } from './tools/penTool.ts'

const directions: Record<string, readonly [x: number, y: number]> = {
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
}
const farStep = 10
const toolLetters: Record<string, string> = { t: 'text', p: 'pen', h: 'pan' }

/** Tools that make something go back to the selection; with that, the key lets the layers go. */
function letGo(state: EditorState): boolean {
  if (state.activeTool !== 'select') state.setActiveTool('select')
  else if (state.selectedLayerIds.length) state.deselectAll()
  else return false
  return true
}

/** One step back from whatever runs. */
function escape(state: EditorState): boolean {
  if (isPenDrawing()) penDraftOverlay.clear()
  else if (state.interactionMode === 'interact') state.setInteractionMode('select')
  // These leave by themselves.
  else if (state.activeMode.kind === 'path' || state._distortEditLayerId) return false
  else if (state.textEditTargetId) state.endTextEdit()
  else if (pixelSelectionStore.getPolygon().length) pixelSelectionStore.cancelPolygon()
  else if (pixelSelectionStore.getSelection()) pixelSelectionStore.deselectAll()
  else return letGo(state)
  return true
}

function nudge(state: EditorState, { key, shiftKey }: KeyboardEvent): boolean {
  const direction = directions[key]
  if (!direction || !state.selectedLayerIds.length || state.activeMode.kind === 'path') return false
  const step = shiftKey ? farStep : 1
  state.moveSelectedLayers(direction[0] * step, direction[1] * step)
  return true
}

function toggleDistort({ selectedLayerIds, _distortEditLayerId: open }: EditorState): boolean {
  const target = selectedLayerIds.length === 1 ? selectedLayerIds[0]! : null
  openLayerMode('_distortEditLayerId', open === target ? null : target)
  return true
}

/** The layers that were chosen when a slide was copied: until others are, "paste" means that slide. */
let chosenAtSlideCopy: readonly string[] | null = null

/** Chords that mean something else away from the canvas, or with nothing chosen. */
function chord(state: EditorState, event: KeyboardEvent): boolean {
  const isPressed = (keys: string) => matchesKeys(event, keys)
  if (isPressed('Mod+R')) return runCommand('view-rulers')
  if (isPressed('Mod+Shift+D')) return toggleDistort(state)
  if (isPressed('Mod+Shift+C') && runCommand('copy-merged')) return true
  if (isPressed('Mod+Shift+C')) chosenAtSlideCopy = state.selectedLayerIds
  if (isPressed('Mod+Shift+V')) return state.selectedLayerIds !== chosenAtSlideCopy && runCommand('flip-vertical')
  return false
}

/** What is drawn press by press has no release that ends it. */
function finishDrawing(): boolean {
  if (isPenDrawing()) finishPen(false)
  else if (pixelSelectionStore.getPolygon().length) pixelSelectionStore.closePolygon()
  else return false
  return true
}

/** Keys that act on what is chosen on the canvas and would only crowd the menus. */
export function handleCanvasKey(event: KeyboardEvent): boolean {
  const { key, target, shiftKey, ctrlKey, metaKey, altKey } = event
  const state = useEditorStore.getState()
  if (isEditableTarget(target) || isInDialog(target)) return false
  if (state.isTextEditing) return key === 'Escape' && escape(state)
  if (handleMaskKey(event)) return true
  if (ctrlKey || metaKey) return chord(state, event)
  if (altKey) return false
  if (key === 'Escape') return escape(state)
  if (key === 'Enter' && finishDrawing()) return true
  if ((key === 'Backspace' || key === 'Delete') && pixelSelectionStore.getPolygon().length) {
    pixelSelectionStore.removeLastPolygonPoint()
    return true
  }
  const letter = nameOfKey(event)
  if (!shiftKey && (letter === 'v' || letter === 'i')) {
    state.setInteractionMode(letter === 'v' ? 'select' : 'interact')
    if (state.activeTool !== 'select') state.setActiveTool('select')
    return true
  }
  const tool = shiftKey ? undefined : toolLetters[letter]
  if (tool && state.activeSlideId) {
    state.setActiveTool(tool)
    return true
  }
  // Whoever works by keys alone must still get from the page to its first control.
  const isAtWork = state.selectedLayerIds.length > 0 || document.querySelector('[data-canvas-host]:hover') !== null
  if (key === 'Tab' && target === document.body && isAtWork && state.layers.length) {
    state.selectNextLayer(shiftKey)
    return true
  }
  return nudge(state, event)
}
