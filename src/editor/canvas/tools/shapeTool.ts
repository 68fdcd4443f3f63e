import type { Rect } from '../../../geometry/transform.ts'
import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { createShapeLayer } from '../../../layers/factories.ts'
import type { Layer, ShapeRecord } from '../../../layers/layer.ts'
import { withBrandDefaults } from '../../../services/brands/brandDefaults.ts'
import { slidePoint, type Press } from '../canvasInput.ts'
import { dragBox, wholeBox, type Drawn } from './boxDrag.ts'

const clickedPx = { shape: 300, frameWidth: 640, frameHeight: 360 }
/** Thinner, a line could hardly be pressed again. */
const lineHeight = 10

/** A line lies in a flat box that is turned to run from point to point. */
function lineBox({ from, to }: Drawn, isStraight: boolean): Rect & { rotation: number } {
  const [dx, dy] = [to.x - from.x, to.y - from.y]
  const width = Math.max(1, Math.round(Math.hypot(dx, dy)))
  const degrees = (Math.atan2(dy, dx) * 180) / Math.PI
  const rotation = isStraight ? Math.round(degrees / 45) * 45 : Math.round(degrees * 10) / 10
  const angle = (rotation * Math.PI) / 180
  const centre = { x: from.x + (Math.cos(angle) * width) / 2, y: from.y + (Math.sin(angle) * width) / 2 }
  return { x: centre.x - width / 2, y: centre.y - lineHeight / 2, width, height: lineHeight, rotation }
}

function strokeOf(state: EditorState): Partial<ShapeRecord> {
  const { defaultStrokeEnabled, defaultStrokeColor, defaultStrokeWidth } = state
  if (!defaultStrokeEnabled) return {}
  return { strokeEnabled: true, stroke: defaultStrokeColor, strokeWidth: defaultStrokeWidth }
}

function newShape(state: EditorState, place: Partial<Layer>): Layer {
  const { activeShapeType: kind, lastShapeParamsByType, layers } = state
  const color = state.defaultForegroundColorUserSet ? state.defaultForegroundColor : undefined
  const layer = withBrandDefaults(createShapeLayer(0, 0, kind, layers, color), {
    ...state,
    userOverrodeForegroundColor: Boolean(color),
  })
  const shape = { ...layer.shape!, ...strokeOf(state), ...(lastShapeParamsByType[kind] as Partial<ShapeRecord>) }
  return { ...layer, ...place, shape }
}

export const pressShape: Press = (input, press) => {
  let isStraight = press.shiftKey
  const drag = dragBox(input, press, (drawn) => {
    const state = useEditorStore.getState()
    const { x, y } = slidePoint(input, press)
    const side = clickedPx.shape
    const isLine = state.activeShapeType === 'line'
    const clicked = wholeBox({
      x: x - side / 2,
      y: isLine ? y - lineHeight / 2 : y - side / 2,
      width: side,
      height: isLine ? lineHeight : side,
    })
    state.addLayer(newShape(state, drawn ? (isLine ? lineBox(drawn, isStraight) : drawn.box) : clicked))
    state.setActiveTool('select')
  })
  return {
    ...drag,
    move(event) {
      isStraight = event.shiftKey
      drag.move(event)
    },
  }
}

export const pressFrame: Press = (input, press) =>
  dragBox(input, press, (drawn) => {
    const state = useEditorStore.getState()
    const { x, y } = slidePoint(input, press)
    const { frameWidth: width, frameHeight: height } = clickedPx
    state.addFrameLayer(drawn?.box ?? wholeBox({ x: x - width / 2, y: y - height / 2, width, height }))
    state.setActiveTool('select')
  })
