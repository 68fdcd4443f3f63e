import { command } from '../ui/commands/command.ts'
import { framePorts } from '../ui/requests/framePorts.ts'

export default command({
  id: 'site-components',
  when: () => framePorts().account.isAdmin,
  run: async () => (await import('./components/openSiteComponents.ts')).openSiteComponents(),
})
