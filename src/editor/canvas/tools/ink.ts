import { isDarkColor } from '../../../fills/isDarkColor.ts'
import { initialDrawingSettings } from '../../../hooks/editorStore/canvasSlice.ts'
import type { EditorState } from '../../../hooks/editorStore/state.ts'

const lightInk = '#ffffff'

/** What pen and pencil draw with. Until somebody chose a colour, one that can be seen on the slide. */
export function drawingInk(state: EditorState): { color: string; width: number } {
  const { drawingSettings, backgroundColor } = state
  const { stroke, strokeWidth: width } = drawingSettings
  const isChosen = stroke !== initialDrawingSettings.stroke
  return { color: !isChosen && isDarkColor(backgroundColor) ? lightInk : stroke, width }
}
