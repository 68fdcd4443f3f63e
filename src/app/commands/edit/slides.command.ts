import { command, isOnCanvas } from '../../../ui/commands/command.ts'

export default [
  command({
    id: 'copy-slide',
    title: 'Copy Slide',
    keys: 'Mod+Shift+C',
    menuAfter: 'copy-merged',
    when: (state) => isOnCanvas(state) && state.activeSlideId !== null,
    run: ({ getState }) => getState().copySlideToClipboard(),
  }),
  command({
    id: 'paste-slide',
    title: 'Paste Slide',
    keys: 'Mod+Shift+V',
    menuAfter: 'paste',
    when: (state) => isOnCanvas(state) && state.activeFileId !== null,
    run: ({ getState }) => getState().pasteSlideFromClipboard(),
  }),
]
