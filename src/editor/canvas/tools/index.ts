import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Press } from '../canvasInput.ts'
import { areaPresses } from './areaTools.ts'

import { pressMaskBrush, pressMaskGradient } from './maskTools.ts'
import { pressPen } from './penTool.ts'
import { pressPencil } from './pencilTool.ts'
import { pressSelect } from './selectTool.ts'
import { pressFrame, pressShape } from './shapeTool.ts'
import { pressText } from './textTool.ts'

export const pressPan: Press = (_input, press) => {
  let [x, y] = [press.clientX, press.clientY]
  return {
    move({ clientX, clientY }) {
      const state = useEditorStore.getState()
      state.panBy((x - clientX) / state.cameraZoom, (y - clientY) / state.cameraZoom)
      ;[x, y] = [clientX, clientY]
    },
    release() {},
    cancel() {},
  }
}

const presses: Record<string, Press> = {
  pan: pressPan,
  hand: pressPan,
  text: pressText,
  shape: pressShape,
  frame: pressFrame,
  pen: pressPen,
  draw: pressPencil,
  'mask-brush': pressMaskBrush,
  'mask-eraser': pressMaskBrush,
  'mask-gradient': pressMaskGradient,
  ...areaPresses,
}
/** Tools without a press of their own here leave the canvas to the selection. */
export const pressOf = (tool: string): Press => presses[tool] ?? pressSelect
