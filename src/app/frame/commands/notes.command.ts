import { command } from '../../../ui/commands/command.ts'
import { notesWindow, toggleNotesWindow } from '../notes/notesWindow.ts'

export default command({
  id: 'slide-notes',
  title: 'Slide Notes',
  keys: 'Mod+Shift+N',
  menuAfter: 'open-live-preview',
  whileTyping: true,
  isOn: () => notesWindow().isOpen,
  run: toggleNotesWindow,
})
