import { isDarkColor } from '../../../fills/isDarkColor.ts'
import type { Rect } from '../../../geometry/transform.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { createTextLayer } from '../../../layers/factories.ts'
import type { Layer } from '../../../layers/layer.ts'
import { withBrandDefaults } from '../../../services/brands/brandDefaults.ts'
import { layerUnder, slidePoint, type CanvasInput, type Press } from '../canvasInput.ts'
import { beginNewText } from '../typing/textSession.ts'
import { dragBox, wholeBox } from './boxDrag.ts'

const newText = {
  fontSize: 96,
  onDark: '#ffffff',
  onLight: '#1a1a1a',
  lineHeight: 1.2,
  /** Of the slide, for a click in place of a drag. */
  widthShare: 0.5,
}

export function textIn({ x, y, width, height }: Rect, resize: 'fixed' | 'auto-height'): Layer {
  const state = useEditorStore.getState()
  const { layers, activeLanguageCode, backgroundColor, defaultForegroundColor, defaultForegroundColorUserSet } = state
  const readable = isDarkColor(backgroundColor) ? newText.onDark : newText.onLight
  const color = defaultForegroundColorUserSet ? defaultForegroundColor : readable
  const plain = createTextLayer(x, y, { literal: { [activeLanguageCode || 'en']: '' } }, layers, color)
  const layer = withBrandDefaults(plain, { ...state, userOverrodeForegroundColor: defaultForegroundColorUserSet })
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
