import { useLayoutEffect, useRef, type ReactNode } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { dragOverlay } from '../dragOverlay.ts'
import { layerFrame, type LayerFrame } from '../stage.ts'
import { onStageFrame } from '../stageFrames.ts'

/** Sides below this many pixels have no room for a handle in their middle. */
const shortPx = 40

function place(element: HTMLElement, frame: LayerFrame, zoom: number): void {
  const { left, top, width, height, rotation, originX, originY } = frame
  Object.assign(element.style, {
    display: '',
    left: `${left * zoom}px`,
    top: `${top * zoom}px`,
    width: `${width * zoom}px`,
    height: `${height * zoom}px`,
    transformOrigin: `${(originX - left) * zoom}px ${(originY - top) * zoom}px`,
    transform: rotation ? `rotate(${rotation}deg)` : '',
  })
  element.toggleAttribute('data-narrow', width * zoom < shortPx)
  element.toggleAttribute('data-low', height * zoom < shortPx)
}

/** Moves each element onto its layer; one whose layer is gone hides. Only what changed is written. */
function follow(elements: ReadonlyMap<string, HTMLElement>, written: Map<string, string>): void {
  const { layers, cameraZoom: zoom } = useEditorStore.getState()
  const shown = dragOverlay.applyToAll(layers)
  const byId = new Map(shown.map((layer) => [layer.id, layer]))
  for (const [id, element] of elements) {
    const layer = byId.get(id)
    const frame = layer && layerFrame(layer, shown)
    const key = frame ? [...Object.values(frame), zoom].join('|') : 'gone'
    if (written.get(id) === key) continue
    written.set(id, key)
    if (frame) place(element, frame, zoom)
    else element.style.display = 'none'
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
  const elements = useRef(new Map<string, HTMLElement>())
  const ids = layerIds.join()
  useLayoutEffect(() => {
    const written = new Map<string, string>()
    return onStageFrame(() => follow(elements.current, written))
  }, [ids])
  const keep = (id: string) => (element: HTMLElement | null) => {
    if (element) elements.current.set(id, element)
    else elements.current.delete(id)
  }
  return layerIds.map((id) => (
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
  ))
}
