import { command } from '../../ui/commands/command.ts'
import { commandPalette } from '../../ui/palette/paletteState.ts'

export default command({
  id: 'command-palette',
  title: 'Search…',
  keys: ['Mod+K', 'Mod+F'],
  menuAfter: 'edit:find',
  whileTyping: true,
  run: () => commandPalette.open(),
})
