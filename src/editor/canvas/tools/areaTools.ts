import type { Point } from '../../../fills/fill.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { pixelSelectionStore, polygonOf, type AreaDraft } from '../areas/pixelSelection.ts'
import type { AreaMode } from '../areas/shapes.ts'
import { layerUnder, slidePoint, type CanvasInput, type Press } from '../canvasInput.ts'
import * as gesture from '../gesture.ts'
import { boxOptions, rectBetween } from './boxDrag.ts'

const closePx = 10

function modeOf({ shiftKey, altKey }: PointerEvent): AreaMode {
  if (shiftKey && altKey) return 'intersect'
  return shiftKey ? 'add' : altKey ? 'subtract' : 'replace'
}

/** An area belongs to a layer: the chosen one, else the one that was pressed, else the lowest. */
function ownerOf(input: CanvasInput, press: PointerEvent): string | null {
  const { layers, selectedLayerIds } = useEditorStore.getState()
  return selectedLayerIds[0] ?? layerUnder(input, press)?.id ?? layers[0]?.id ?? null
}

const pressArea =
  (kind: 'rect' | 'ellipse' | 'lasso'): Press =>
  (input, press) => {
    const layerId = ownerOf(input, press)
    if (!layerId) return null
    const start = slidePoint(input, press)
    const mode = modeOf(press)
    const points: Point[] = [start]
    const shapeAt = (event: PointerEvent): AreaDraft['shape'] => {
      const at = slidePoint(input, event)
      if (kind !== 'lasso') return { kind, ...rectBetween(start, at, mode === 'replace' ? boxOptions(event) : {}) }
      points.push(at)
      return polygonOf([...points])
    }
    let isOver = false
    gesture.begin('area', [], () => {
      isOver = true
      pixelSelectionStore.cancelDraft()
    })
    return {
      move(event) {
        if (!isOver) pixelSelectionStore.setDraft({ kind, layerId, mode, shape: shapeAt(event) })
      },
      release() {
        if (isOver) return
        gesture.commit()
        const { draft } = pixelSelectionStore.get()
        const isClick = draft?.shape.kind !== 'polygon' && !(draft && draft.shape.width >= 1 && draft.shape.height >= 1)
        pixelSelectionStore.finishDraft()
        if (isClick && mode === 'replace') pixelSelectionStore.deselectAll()
      },
      cancel: gesture.cancel,
    }
  }

/** Each press sets a corner; one on the first closes the area. */
const pressPolygon: Press = (input, press) => {
  const at = slidePoint(input, press)
  const draft = pixelSelectionStore.getDraft()
  const points = draft?.shape.kind === 'polygon' ? draft.shape.points : []
  const [first] = points
  const reach = closePx / (useEditorStore.getState().cameraZoom || 1)
  if (first && points.length > 2 && Math.hypot(at.x - first.x, at.y - first.y) <= reach) {
    pixelSelectionStore.finishDraft()
    return null
  }
  const layerId = draft?.layerId ?? ownerOf(input, press)
  const mode = draft?.mode ?? modeOf(press)
  if (layerId) pixelSelectionStore.setDraft({ kind: 'polygon', layerId, mode, shape: polygonOf([...points, at]) })
  return null
}

export const areaPresses: Record<string, Press> = {
  'select-rect': pressArea('rect'),
  'select-ellipse': pressArea('ellipse'),
  'select-lasso': pressArea('lasso'),
  'select-polygon': pressPolygon,
}

/** The layers of another slide have nothing to do with it. */
export const watchAreas = (): (() => void) =>
  useEditorStore.subscribe((state, before) => {
    if (state.activeSlideId !== before.activeSlideId || state.activeFormatId !== before.activeFormatId)
      pixelSelectionStore.deselectAll()
  })
