import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { slidePoint, type CanvasInput, type Press } from '../canvasInput.ts'
import { fitPencilStroke, type FittedPath } from '../fitPencilStroke.ts'
import * as gesture from '../gesture.ts'
import { drawingInk } from './ink.ts'
import { pencilOverlay, type PencilStroke } from '../pencilOverlay.ts'

function addPath({ pathData, bounds }: FittedPath, { color, width }: PencilStroke): void {
  const stroke = { strokeEnabled: true, stroke: color, strokeWidth: width, lineCap: 'round', lineJoin: 'round' }
  const { width: boxWidth, height } = bounds
  useEditorStore.getState().addLayer({
    type: 'vector',
    name: 'Drawing',
    ...bounds,
    rotation: 0,
    visible: true,
    opacity: 1,
    locked: false,
    vector: { pathData, originalBounds: { width: boxWidth, height }, fillType: 'none', ...stroke },
  })
}

async function keep(stroke: PencilStroke): Promise<void> {
  const { cameraZoom, drawingSettings, activeSlideId } = useEditorStore.getState()
  const path = await fitPencilStroke(stroke.points, { zoom: cameraZoom, smoothing: drawingSettings.smoothing })
  // The library came late, and another slide is open by now.
  if (path && useEditorStore.getState().activeSlideId === activeSlideId) addPath(path, stroke)
  // A quick hand draws its next line already.
  if (pencilOverlay.get() === stroke) pencilOverlay.clear()
}

const pointsOf = (input: CanvasInput, event: PointerEvent) => {
  const events = event.getCoalescedEvents?.() ?? []
  return (events.length ? events : [event]).map((one) => slidePoint(input, one))
}

export const pressPencil: Press = (input, press) => {
  let isOver = false
  gesture.begin('create', [], () => {
    isOver = true
    pencilOverlay.clear()
  })
  pencilOverlay.set({ points: [slidePoint(input, press)], ...drawingInk(useEditorStore.getState()) })
  return {
    move(event) {
      if (!isOver) for (const point of pointsOf(input, event)) pencilOverlay.push(point)
    },
    release() {
      if (isOver) return
      gesture.commit()
      void keep(pencilOverlay.get()!)
    },
    cancel: gesture.cancel,
  }
}
