import { command, isOnCanvas } from '../../../ui/commands/command.ts'

const zoomStep = 1.25
const limits = { least: 0.1, most: 5 }

export default [
  command({
    id: 'fit-to-screen',
    whileTyping: true,
    when: isOnCanvas,
    run: ({ getState }) => getState().fitToScreen(true),
  }),
  command({ id: 'actual-size', when: isOnCanvas, run: ({ getState }) => getState().setCameraZoom(1) }),
  command({
    id: 'zoom-in',
    when: isOnCanvas,
    run: ({ getState }) => getState().setCameraZoom(Math.min(limits.most, getState().cameraZoom * zoomStep)),
  }),
  command({
    id: 'zoom-out',
    when: isOnCanvas,
    run: ({ getState }) => getState().setCameraZoom(Math.max(limits.least, getState().cameraZoom / zoomStep)),
  }),
  command({
    id: 'full-screen',
    whileTyping: true,
    run: () => (document.fullscreenElement ? document.exitFullscreen() : document.documentElement.requestFullscreen()),
  }),
  command({
    id: 'toggle-right-panel',
    when: (state) => isOnCanvas(state) || state.editorMode === 'document',
    isOn: (state) => state.rightPanelOpen,
    run: ({ getState }) => getState().toggleRightPanel(),
  }),
]
