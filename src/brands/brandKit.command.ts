import { command } from '../ui/commands/command.ts'
import { openBrandKit } from '../ui/requests/panelRequests.ts'

export default command({ id: 'brand-kit', title: 'Brand Kit...', menuAfter: 'theme:manage', run: () => openBrandKit() })
