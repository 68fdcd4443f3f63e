import type { Point } from '../../../fills/fill.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { usePictureWork } from '../../pictureTools/pictureWork.tsx'
import { pixelSelectionStore } from '../areas/pixelSelection.ts'
import type { AreaMode } from '../areas/shapes.ts'
import { layerUnder, slidePoint, type CanvasInput, type Press } from '../canvasInput.ts'
import * as gesture from '../gesture.ts'
import { boxOptions } from './boxDrag.ts'

const closePx = 10

function modeOf({ shiftKey, altKey }: PointerEvent): AreaMode {
  if (shiftKey && altKey) return 'intersect'
  return shiftKey ? 'add' : altKey ? 'subtract' : 'replace'
}

/** An area belongs to a layer: the chosen one, else the one that was pressed, else the lowest. */
function ownerOf(input: CanvasInput, press: PointerEvent): string | null {
  const { layers, selectedLayerIds } = useEditorStore.getState()
  return selectedLayerIds[0] ?? layerUnder(input, press, { skipBackground: false })?.id ?? layers[0]?.id ?? null
}

const pressArea =
  (kind: 'rect' | 'ellipse' | 'lasso'): Press =>
  (input, press) => {
    const layerId = ownerOf(input, press)
    if (!layerId) return null
    const start = slidePoint(input, press)
    const mode = modeOf(press)
    let isOver = false
    gesture.begin('area', [], () => {
      isOver = true
      pixelSelectionStore.cancelDraft()
    })
    if (kind === 'lasso') pixelSelectionStore.beginLassoDraft(layerId, start, mode)
    else pixelSelectionStore.beginShapeDraft(layerId, kind, start, mode)
    return {
      move(event) {
        const at = slidePoint(input, event)
        if (isOver) return
        if (kind === 'lasso') pixelSelectionStore.addLassoPoint(at)
        // With another mode, the same keys chose that.
        else pixelSelectionStore.updateShapeDraft(at, mode === 'replace' ? boxOptions(event) : {})
      },
      release() {
        if (isOver) return
        gesture.commit()
        const shape = pixelSelectionStore.getDraft()?.shape
        const isClick =
          !shape || (shape.kind === 'polygon' ? shape.points.length < 2 : shape.width < 1 || shape.height < 1)
        pixelSelectionStore.finishDraft()
        if (isClick && mode === 'replace') pixelSelectionStore.deselectAll()
      },
      cancel: gesture.cancel,
    }
  }

/** Each press sets a corner; one on the first closes the area. */
const pressPolygon: Press = (input, press) => {
  const at = slidePoint(input, press)
  const points = pixelSelectionStore.getPolygon()
  const [first] = points
  const reach = closePx / (useEditorStore.getState().cameraZoom || 1)
  if (first && points.length > 2 && Math.hypot(at.x - first.x, at.y - first.y) <= reach) {
    pixelSelectionStore.closePolygon()
    return null
  }
  const layerId = ownerOf(input, press)
  if (layerId) pixelSelectionStore.addPolygonPoint(layerId, at, modeOf(press))
  return null
}

const loadNetworks = () => import('../../pictureTools/localTools.ts')
function pictureUnder(input: CanvasInput, press: PointerEvent, without: string): Layer | null {
  const id = ownerOf(input, press)
  const layer = useEditorStore.getState().layers.find((one) => one.id === id)
  if (layer && !layer.locked) return layer
  toastService.info(layer ? 'This layer is locked. Unlock it first.' : without)
  return null
}
const isNetworkBusy = () => usePictureWork.getState().note !== null

const wandModeFromEvent = (press: PointerEvent): AreaMode => (press.altKey ? 'subtract' : modeOf(press))

const pressWand: Press = (input, press) => {
  const [layer, at] = [pictureUnder(input, press, 'Select a layer to use the wand.'), slidePoint(input, press)]
  if (layer && !isNetworkBusy())
    void loadNetworks().then(({ clickWand }) => clickWand(layer, at, wandModeFromEvent(press)))
  return null
}

/** Set while strokes are being worked out. One that is made meanwhile waits for those before it. */
let lastStroke: Promise<void> | null = null
function finishStroke(...stroke: [Layer, readonly Point[], AreaMode]): void {
  const mine = (lastStroke ?? Promise.resolve())
    .then(loadNetworks)
    .then(({ finishSmartSelectStroke }) => finishSmartSelectStroke(...stroke))
    .finally(() => {
      if (lastStroke === mine) lastStroke = null
    })
  lastStroke = mine
}

const pressSmart: Press = (input, press) => {
  const layer = pictureUnder(input, press, 'Select an image layer to use Smart Select.')
  if (!layer || (isNetworkBusy() && !lastStroke)) return null
  let isOver = false
  gesture.begin('area', [], () => {
    isOver = true
    pixelSelectionStore.cancelSmartStroke()
  })
  pixelSelectionStore.beginSmartStroke(layer.id, slidePoint(input, press), modeOf(press))
  return {
    move: (event) => isOver || pixelSelectionStore.addSmartStrokePoint(slidePoint(input, event)),
    release() {
      if (isOver) return
      gesture.commit()
      const stroke = pixelSelectionStore.takeSmartStroke()
      if (stroke) finishStroke(layer, stroke.points, stroke.mode)
    },
    cancel: gesture.cancel,
  }
}

export const areaPresses: Record<string, Press> = {
  'mask-wand': pressWand,
  'select-smart': pressSmart,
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
