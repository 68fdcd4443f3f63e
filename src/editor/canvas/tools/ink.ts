import { initialDrawingSettings } from '../../../hooks/editorStore/canvasSlice.ts'
import type { EditorState } from '../../../hooks/editorStore/state.ts'

const lightInk = '#ffffff'

function isDark(color: string): boolean {
  const parts = /^#(..)(..)(..)/.exec(color)
  if (!parts) return true
  const [red, green, blue] = parts.slice(1).map((part) => Number.parseInt(part, 16)) as [number, number, number]
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue < 128
}

/** What pen and pencil draw with. Until somebody chose a colour, one that can be seen on the slide. */
export function drawingInk(state: EditorState): { color: string; width: number } {
  const { drawingSettings, backgroundColor } = state
  const { stroke, strokeWidth: width } = drawingSettings
  const isChosen = stroke !== initialDrawingSettings.stroke
  return { color: !isChosen && isDark(backgroundColor || '#000000') ? lightInk : stroke, width }
}
