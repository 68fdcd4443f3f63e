import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { DEFAULT_CANVAS_SIZE } from '../../model/canvasFormats.ts'
import { createVideo } from '../../projects/files/newFile.ts'
import { command } from '../../ui/commands/command.ts'

export default [
  command({
    id: 'new-video',
    title: 'New Video on the Timeline',
    menuAfter: 'new-file:video',
    isThere: () => useEditorStore.getState().timelineEditModeEnabled,
    async run() {
      await createVideo('Untitled video', DEFAULT_CANVAS_SIZE)
    },
  }),
]
