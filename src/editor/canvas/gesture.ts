import { activePlace } from '../../hooks/editorStore/canvasSize.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { dragOverlay, flushDragOverlay } from './dragOverlay.ts'
import { nameOfKey } from '../../ui/keys/chords.ts'

export type GestureKind = 'move' | 'resize' | 'rotate' | 'marquee' | 'create' | 'paint' | 'area'

interface Running {
  kind: GestureKind
  layerIds: readonly string[]
  onCancel: () => void
  stopWatching: () => void
}
let running: Running | null = null
export const runningGesture = (): GestureKind | null => running?.kind ?? null

/** Autosave waits while one of the two is set: nothing else in the editor may set them. */
const noFlags = { isDragging: false, transformInProgress: null }
const flagsOf = (kind: GestureKind, layerIds: readonly string[]) =>
  kind === 'resize' || kind === 'rotate' ? { transformInProgress: { kind, layerIds } } : { isDragging: true }

const placeOf = (state: EditorState) => JSON.stringify([state.activeSlideId, activePlace(state)])

/** Another slide may hold layers of the same ids, and an undone step other places for these. */
function watchGround(): () => void {
  const { historyIndex, historyStack } = useEditorStore.getState()
  const place = placeOf(useEditorStore.getState())
  return useEditorStore.subscribe((state) => {
    if (state.historyIndex !== historyIndex || state.historyStack !== historyStack || placeOf(state) !== place) cancel()
  })
}

function end(): Running | null {
  const ended = running
  running = null
  if (!ended) return null
  ended.stopWatching()
  const { snapLines, marquee } = useEditorStore.getState()
  useEditorStore.setState({
    ...noFlags,
    ...(snapLines.length && { snapLines: [] }),
    ...(marquee !== null && { marquee: null }),
  })
  return ended
}

/** One gesture at a time. `onCancel` tells its tool that nothing more is to come of it. */
export function begin(kind: GestureKind, layerIds: readonly string[] = [], onCancel: () => void = () => {}): void {
  cancel()
  useEditorStore.setState(flagsOf(kind, layerIds))
  running = { kind, layerIds, onCancel, stopWatching: watchGround() }
}

/** In this order only: a save asked for while a flag is set is never made, and an unforced step may be swallowed. */
export function commit(): void {
  if (!end() || !dragOverlay.hasAny()) return
  flushDragOverlay(useEditorStore.getState())
  useEditorStore.getState().pushHistory(true)
}

export function cancel(): void {
  const ended = end()
  if (!ended) return
  dragOverlay.clearAll()
  ended.onCancel()
}

const isModifier = (key: string) => ['Shift', 'Alt', 'Control', 'Meta', 'CapsLock', ' '].includes(key)

/** While the hand drags, Escape and undo take the drag back, and no other command may change what it holds. */
export function handleGestureKey(
  event: Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey'> & { code?: string },
): boolean {
  if (!running || isModifier(event.key)) return false
  const isUndo = nameOfKey(event) === 'z' && (event.ctrlKey || event.metaKey)
  if (event.key === 'Escape' || isUndo) cancel()
  return true
}
