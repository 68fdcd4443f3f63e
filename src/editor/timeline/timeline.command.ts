import { slidesOfFile } from '../../hooks/saving/fileContent.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { DEFAULT_CANVAS_SIZE } from '../../model/canvasFormats.ts'
import { createFile } from '../../projects/files/newFile.ts'
import { command } from '../../ui/commands/command.ts'

export default [
  command({
    id: 'new-video',
    title: 'New Video on the Timeline',
    menuAfter: 'new-file:video',
    isThere: () => useEditorStore.getState().timelineEditModeEnabled,
    async run({ getState }) {
      const fileId = await createFile('Untitled video', 'presentation', DEFAULT_CANVAS_SIZE)
      if (!fileId) return
      getState().setEditorMode('timeline')
      getState().deleteSlides(slidesOfFile(getState(), fileId).map(({ id }) => id))
      getState().clearFileHistory(fileId)
    },
  }),
]
