import type { FillTransform, Point } from '../../../fills/fill.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Size } from '../../../layers/mask.ts'
import { slidePoint, type CanvasInput, type Drag } from '../canvasInput.ts'
import { pointInBox } from '../stage.ts'

const leastSize = 10
const turnStepDegrees = 15

const turned = ({ x, y }: Point, degrees: number): Point => {
  const angle = (degrees * Math.PI) / 180
  return { x: x * Math.cos(angle) - y * Math.sin(angle), y: x * Math.sin(angle) + y * Math.cos(angle) }
}
const scalesOf = ({ scale = 1, scaleX = scale, scaleY = scale }: FillTransform) => ({ x: scaleX, y: scaleY })

/** How large the medium is drawn, in units of the layer. */
export function drawnSize(transform: FillTransform, media: Size): Size {
  const scale = scalesOf(transform)
  return { width: media.width * scale.x, height: media.height * scale.y }
}

/** The picture after one of its handles went to `to`. The opposite side stays; corners keep its proportions. */
export function resizedPicture(transform: FillTransform, media: Size, handle: string, to: Point): FillTransform {
  const { cx, cy, rotation = 0 } = transform
  const { width, height } = drawnSize(transform, media)
  const sign = {
    x: handle.includes('e') ? 1 : handle.includes('w') ? -1 : 0,
    y: handle.includes('s') ? 1 : handle.includes('n') ? -1 : 0,
  }
  const at = turned({ x: to.x - cx, y: to.y - cy }, -rotation)
  const grow = (reach: number, direction: number, side: number) =>
    direction ? Math.max(leastSize / side, (reach * direction) / side + 0.5) : 1
  let factor = { x: grow(at.x, sign.x, width), y: grow(at.y, sign.y, height) }
  if (handle.length === 2) {
    const both = Math.max(factor.x, factor.y)
    factor = { x: both, y: both }
  }
  const shift = turned(
    { x: (sign.x * width * (factor.x - 1)) / 2, y: (sign.y * height * (factor.y - 1)) / 2 },
    rotation,
  )
  const scale = scalesOf(transform)
  const [scaleX, scaleY] = [scale.x * factor.x, scale.y * factor.y]
  const isEven = Math.abs(scaleX - scaleY) < 1e-6
  return { ...transform, cx: cx + shift.x, cy: cy + shift.y, scale: scaleX, ...(!isEven && { scaleX, scaleY }) }
}

function turnedPicture(transform: FillTransform, from: Point, to: Point, isStepped: boolean): FillTransform {
  const angle = ({ x, y }: Point) => (Math.atan2(y - transform.cy, x - transform.cx) * 180) / Math.PI
  const rotation = (transform.rotation ?? 0) + angle(to) - angle(from)
  return { ...transform, rotation: isStepped ? Math.round(rotation / turnStepDegrees) * turnStepDegrees : rotation }
}

/** Without the traces of binary fractions, which would show in fields and files. */
const tidy = (transform: FillTransform): FillTransform => ({
  ...transform,
  cx: Math.round(transform.cx * 100) / 100,
  cy: Math.round(transform.cy * 100) / 100,
  rotation: Math.round((transform.rotation ?? 0) * 10) / 10,
})

/** Moves, sizes and turns a picture inside its layer. `part` is what of it was pressed. */
export function startPicturePlacement(input: CanvasInput, press: PointerEvent, part: string): Drag | null {
  const { layers, fillMaskEditingState: editing } = useEditorStore.getState()
  const layer = layers.find(({ id }) => id === editing.layerId)
  const { transform, mediaDimensions: media } = editing
  if (!layer || !media) return null
  const origin = layer.originalBounds && layer.cropOrigin ? layer.cropOrigin : { x: 0, y: 0 }
  const pointAt = (event: PointerEvent) => {
    const at = pointInBox(layer, layers, slidePoint(input, event))
    return at && { x: at.x + origin.x, y: at.y + origin.y }
  }
  const from = pointAt(press)
  const change = (next: FillTransform) => useEditorStore.getState().updateFillMaskTransform(tidy(next))
  return {
    move(event) {
      const to = pointAt(event)
      if (!from || !to) return
      if (part === 'drag') change({ ...transform, cx: transform.cx + to.x - from.x, cy: transform.cy + to.y - from.y })
      else if (part.startsWith('rot-')) change(turnedPicture(transform, from, to, event.shiftKey))
      else change(resizedPicture(transform, media, part, to))
    },
    release() {},
    cancel: () => change(transform),
  }
}
