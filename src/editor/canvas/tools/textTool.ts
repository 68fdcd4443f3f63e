import type { Rect } from '../../../geometry/transform.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { createTextLayer } from '../../../layers/factories.ts'
import type { Layer } from '../../../layers/layer.ts'
import { hasMoved, layerUnder, slidePoint, type CanvasInput, type Drag, type Press } from '../canvasInput.ts'
import { creationOverlay } from '../creationOverlay.ts'
import * as gesture from '../gesture.ts'
import { beginNewText } from '../textSession.ts'
import { marqueeRect } from './selectTool.ts'

const newText = {
  fontSize: 96,
  color: '#ffffff',
  lineHeight: 1.2,
  /** Of the slide, for a click in place of a drag. */
  widthShare: 0.5,
}

function textIn({ x, y, width, height }: Rect, resize: 'fixed' | 'auto-height'): Layer {
  const state = useEditorStore.getState()
  const { layers, activeLanguageCode, defaultForegroundColor, defaultForegroundColorUserSet } = state
  const color = defaultForegroundColorUserSet ? defaultForegroundColor : newText.color
  const layer = createTextLayer(x, y, { literal: { [activeLanguageCode || 'en']: '' } }, layers, color)
  return { ...layer, width, height, text: { ...layer.text!, fontSize: newText.fontSize, resize } }
}

const whole = ({ x, y, width, height }: Rect): Rect => ({
  x: Math.round(x),
  y: Math.round(y),
  width: Math.max(1, Math.round(width)),
  height: Math.max(1, Math.round(height)),
})

/** A click gives a box of a usual width that begins where the first letter is wanted, and grows with the lines. */
function clickedBox(input: CanvasInput, press: PointerEvent): Rect {
  const { x, y } = slidePoint(input, press)
  const height = Math.ceil(newText.fontSize * newText.lineHeight)
  const width = Math.min(input.design.width * newText.widthShare, Math.max(input.design.width - x, newText.fontSize))
  return { x, y: y - height / 2, width, height }
}

export const pressText: Press = (input, press): Drag => {
  const { x: startX, y: startY } = slidePoint(input, press)
  let box: Rect | null = null
  let isOver = false
  const stop = () => {
    isOver = true
    creationOverlay.clear()
  }
  return {
    move(event) {
      if (isOver || (!box && !hasMoved(press, event))) return
      if (!box) gesture.begin('create', [], stop)
      const { x: currentX, y: currentY } = slidePoint(input, event)
      box = marqueeRect({ active: true, startX, startY, currentX, currentY })
      creationOverlay.set(box)
    },
    release() {
      if (isOver) return
      gesture.commit()
      stop()
      const hit = box ? null : layerUnder(input, press)
      if (hit?.type === 'text') useEditorStore.getState().beginTextEdit(hit.id)
      else if (box) beginNewText(textIn(whole(box), 'fixed'))
      else beginNewText(textIn(whole(clickedBox(input, press)), 'auto-height'))
      useEditorStore.getState().setActiveTool('select')
    },
    cancel: gesture.cancel,
  }
}
