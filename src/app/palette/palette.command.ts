import { command } from '../commands/command.ts'
import { commandPalette } from './paletteState.ts'

export default command({
  id: 'command-palette',
  title: 'Search…',
  keys: ['Mod+K', 'Mod+F'],
  menuAfter: 'select-all',
  whileTyping: true,
  run: () => commandPalette.open(),
})
