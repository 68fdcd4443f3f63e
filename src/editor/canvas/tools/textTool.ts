import type { Rect } from '../../../geometry/transform.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { createTextLayer } from '../../../layers/factories.ts'
import type { Layer } from '../../../layers/layer.ts'
import { layerUnder, slidePoint, type CanvasInput, type Press } from '../canvasInput.ts'
import { beginNewText } from '../typing/textSession.ts'
import { dragBox, wholeBox } from './boxDrag.ts'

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

/** A click gives a box of a usual width that begins where the first letter is wanted, and grows with the lines. */
function clickedBox(input: CanvasInput, press: PointerEvent): Rect {
  const { x, y } = slidePoint(input, press)
  const height = Math.ceil(newText.fontSize * newText.lineHeight)
  const width = Math.min(input.design.width * newText.widthShare, Math.max(input.design.width - x, newText.fontSize))
  return wholeBox({ x, y: y - height / 2, width, height })
}

export const pressText: Press = (input, press) =>
  dragBox(input, press, (drawn) => {
    const hit = drawn ? null : layerUnder(input, press)
    if (hit?.type === 'text') useEditorStore.getState().beginTextEdit(hit.id)
    else if (drawn) beginNewText(textIn(drawn.box, 'fixed'))
    else beginNewText(textIn(clickedBox(input, press), 'auto-height'))
    useEditorStore.getState().setActiveTool('select')
  })
