import { useLayoutEffect, useRef, type ReactNode } from 'react'
import type { Point } from '../../../fills/fill.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import { dragOverlay } from '../dragOverlay.ts'
import { getLayerFrame, type LayerFrame } from '../stage.ts'
import { onStageFrame } from '../stageFrames.ts'

/** Sides below this many pixels have no room for a handle in their middle. */
const shortPx = 40

function place(element: HTMLElement, frame: LayerFrame): void {
  const { left, top, width, height, rotation, originX, originY } = frame
  Object.assign(element.style, {
    display: '',
    left: `${left}px`,
    top: `${top}px`,
    width: `${width}px`,
    height: `${height}px`,
    transformOrigin: `${originX - left}px ${originY - top}px`,
    transform: rotation ? `rotate(${rotation}deg)` : '',
  })
  element.toggleAttribute('data-narrow', width < shortPx)
  element.toggleAttribute('data-low', height < shortPx)
}

const inPixels = (frame: LayerFrame, zoom: number): LayerFrame => ({
  left: frame.left * zoom,
  top: frame.top * zoom,
  width: frame.width * zoom,
  height: frame.height * zoom,
  rotation: frame.rotation,
  originX: frame.originX * zoom,
  originY: frame.originY * zoom,
})

/** By layer; null for one that is gone. */
type Frames = ReadonlyMap<string, LayerFrame | null>

function readFrames(ids: Iterable<string>): Frames {
  const { layers, cameraZoom } = useEditorStore.getState()
  const shown = dragOverlay.applyToAll(layers)
  const byId = new Map(shown.map((layer) => [layer.id, layer]))
  const frameOf = (layer: Layer | undefined) => (layer ? inPixels(getLayerFrame(layer, shown), cameraZoom) : null)
  return new Map(Array.from(ids, (id) => [id, frameOf(byId.get(id))]))
}

/** Pixels that nobody sees: sums that are equal on paper differ by less. */
const unseenPx = 0.001
const isNear = (a: number, b: number) => Math.abs(a - b) < unseenPx

/** How far a frame moved; null when it changed in any other way. */
function moveOf(before: LayerFrame | null | undefined, now: LayerFrame | null): Point | null {
  if (!before || !now) return null
  const [x, y] = [now.left - before.left, now.top - before.top]
  const isSame =
    isNear(now.width, before.width) &&
    isNear(now.height, before.height) &&
    isNear(now.rotation, before.rotation) &&
    isNear(now.originX - before.originX, x) &&
    isNear(now.originY - before.originY, y)
  return isSame ? { x, y } : null
}
const areEqual = (a: Point | null, b: Point | null) => !!a && !!b && isNear(a.x, b.x) && isNear(a.y, b.y)
const nowhere: Point = { x: 0, y: 0 }

/** How far all frames moved together; null when one of them did anything else. */
export function sharedMove(before: Frames, now: Frames): Point | null {
  const moves = Array.from(now, ([id, frame]) => moveOf(before.get(id), frame))
  const [first = null] = moves
  return moves.every((move) => areEqual(move, first)) ? first : null
}

/** Moves each element onto its layer; one whose layer is gone hides. Only what changed is written. */
function follow(
  holder: HTMLElement,
  elements: ReadonlyMap<string, HTMLElement>,
  placed: Map<string, LayerFrame | null>,
) {
  const frames = readFrames(elements.keys())
  const move = sharedMove(placed, frames)
  // Written one by one, hundreds of boxes that are dragged together would all be laid out anew in every frame.
  holder.style.transform = move && !areEqual(move, nowhere) ? `translate(${move.x}px, ${move.y}px)` : ''
  if (move) return
  for (const [id, frame] of frames) {
    if (areEqual(moveOf(placed.get(id), frame), nowhere)) continue
    placed.set(id, frame)
    if (frame) place(elements.get(id)!, frame)
    else elements.get(id)!.style.display = 'none'
  }
}

interface Props {
  layerIds: readonly string[]
  /** Marks the elements, such as "data-selection-box". */
  mark: string
  className?: string
  children?: ReactNode
}

/** One element over each layer, which follows it through drags without rendering anything anew. */
export function LayerFrames({ layerIds, mark, className, children }: Props) {
  const holder = useRef<HTMLDivElement>(null)
  const elements = useRef(new Map<string, HTMLElement>())
  const ids = layerIds.join()
  useLayoutEffect(() => {
    const placed = new Map<string, LayerFrame | null>()
    return onStageFrame(() => follow(holder.current!, elements.current, placed))
  }, [ids])
  const keep = (id: string) => (element: HTMLElement | null) => {
    if (element) elements.current.set(id, element)
    else elements.current.delete(id)
  }
  return (
    <div ref={holder} style={{ position: 'absolute', left: 0, top: 0 }}>
      {layerIds.map((id) => (
        <div
          key={id}
          ref={keep(id)}
          data-layer-id={id}
          {...{ [mark]: '' }}
          className={className}
          style={{ position: 'absolute', display: 'none', boxSizing: 'border-box' }}
        >
          {children}
        </div>
      ))}
    </div>
  )
}
