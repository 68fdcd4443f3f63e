import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { createLayerTree } from '../../layers/layerTree.ts'
import { leaveEditMode } from './editModes.ts'
import { layerUnder, type CanvasInput, type Drag, type Press } from './canvasInput.ts'
import { openUnderPointer } from './openLayer.ts'
import { watchHeldKeys, type HeldKeys } from './heldKeys.ts'
import { pressOf, pressPan } from './tools/index.ts'
import { followPen, isPenDrawing } from './tools/penTool.ts'
import { chosenFor, pressSelect } from './tools/selectTool.ts'
import { wheelFactor, zoomAt } from './wheelZoom.ts'

const state = () => useEditorStore.getState()

/** Parts of the canvas that take the pointer themselves. */
const isOwnSurface = (target: EventTarget | null) =>
  Boolean(
    (target as Element | null)?.closest?.(
      '[data-own-surface], [data-text-edit-overlay],  [data-guide-id], [data-ruler], button, input, [role=menu]',
    ),
  )

/** From press to release. Nothing of it outlives a lost pointer or a lost window. */
function trackDrags(host: HTMLElement, input: CanvasInput, keys: HeldKeys): () => void {
  let drag: Drag | null = null
  const end = (how: 'release' | 'cancel', event?: PointerEvent) => {
    const ended = drag
    drag = null
    if (how === 'release' && event) {
      ended?.move(event)
      ended?.release(event)
    } else ended?.cancel()
  }
  const pressFor = (event: PointerEvent): Press | null => {
    if (event.button === 1 || (event.button === 0 && keys.isPanning())) return pressPan
    if (event.button !== 0) return null
    return (event.target as Element).closest('[data-handle-id]') ? pressSelect : pressOf(state().activeTool)
  }
  const listeners = {
    pointerdown: (event: PointerEvent) => {
      const press = pressFor(event)
      if (!press || drag || isOwnSurface(event.target)) return
      // A field elsewhere must write what was typed before the slide changes under it.
      if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
      if (state().isTextEditing) state().endTextEdit()
      event.preventDefault()
      const isOnHandle = (event.target as Element).closest('[data-handle-id]') !== null
      if (press !== pressPan && !isOnHandle && leaveEditMode(state().activeMode.kind)) return
      host.setPointerCapture(event.pointerId)
      drag = press(input, event)
    },
    pointermove(event: PointerEvent) {
      if (drag) return drag.move(event)
      keys.follow(event)
      if (isPenDrawing()) followPen(input, event)
    },
    pointerup(event: PointerEvent) {
      end('release', event)
      keys.follow(event)
    },
    pointercancel: () => end('cancel'),
  }
  const onBlur = () => end('cancel')
  const names = Object.keys(listeners) as (keyof typeof listeners)[]
  for (const name of names) host.addEventListener(name, listeners[name])
  window.addEventListener('blur', onBlur)
  return () => {
    for (const name of names) host.removeEventListener(name, listeners[name])
    window.removeEventListener('blur', onBlur)
    end('cancel')
  }
}

function onRightClick(input: CanvasInput, event: MouseEvent): void {
  if (isOwnSurface(event.target)) return
  event.preventDefault()
  const hit = layerUnder(input, event, { skipLocked: false })
  const { layers, selectedLayerIds: chosen } = state()
  const tree = createLayerTree(layers)
  const groups = chosen.filter((id) => tree.byId.get(id)?.type === 'group')
  // A press on a chosen group leaves it chosen, or "Delete" would take one part out of it.
  const isChosen = [...chosen, ...tree.descendantsOf(groups).map(({ id }) => id)].includes(hit?.id ?? '')
  if (hit && !isChosen) state().selectLayer(hit.id, false, false)
  const locked = hit && [hit, chosenFor(hit, layers)].find((one) => one.locked)
  input.onContextMenu?.({ x: event.clientX, y: event.clientY, ...(locked && { lockedLayerId: locked.id }) })
}

function onWheel({ stage, design }: CanvasInput, event: WheelEvent): void {
  event.preventDefault()
  const { cameraPosition, cameraZoom } = state()
  const cursor = { x: event.clientX, y: event.clientY }
  const camera = { ...cameraPosition, zoom: cameraZoom }
  const { zoom, x, y } = zoomAt(camera, wheelFactor(event), cursor, stage.getBoundingClientRect(), design)
  if (zoom === cameraZoom) return
  state().setCameraZoom(zoom)
  state().setCameraPosition({ x, y })
}

/** Everything that the pointer does on the canvas. Answers its end. */
export function listenToPointer(host: HTMLElement, input: CanvasInput): () => void {
  const keys = watchHeldKeys(host, input)
  const stopDrags = trackDrags(host, input, keys)
  const doubleClick = (event: MouseEvent) => {
    if (!isOwnSurface(event.target)) openUnderPointer(input, event)
  }
  const rightClick = (event: MouseEvent) => onRightClick(input, event)
  const wheel = (event: WheelEvent) => onWheel(input, event)
  host.addEventListener('dblclick', doubleClick)
  host.addEventListener('contextmenu', rightClick)
  host.addEventListener('wheel', wheel, { passive: false })
  return () => {
    host.removeEventListener('dblclick', doubleClick)
    host.removeEventListener('contextmenu', rightClick)
    host.removeEventListener('wheel', wheel)
    stopDrags()
    keys.stop()
  }
}
