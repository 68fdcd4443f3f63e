import { command, isOnCanvas } from '../../../ui/commands/command.ts'
import { getActiveCanvasSize } from '../../../hooks/editorStore/canvasSize.ts'

export default [
  command({
    id: 'open-live-preview',
    run: async ({ getState }) => {
      const { width, height } = getActiveCanvasSize(getState())
      const { openExternalPreview } = await import('../preview/ExternalPreview.ts')
      await openExternalPreview(width, height)
    },
  }),
  command({
    id: 'fullscreen-preview',
    title: 'Show Slide Full Screen',
    keys: 'F',
    menuAfter: 'open-live-preview',
    when: isOnCanvas,
    run: ({ getState }) => getState().setFullscreenPreviewOpen(true),
  }),
]
