import { command, framePorts } from '../app/index.ts'

export default command({
  id: 'site-components',
  when: () => framePorts().account.isAdmin,
  run: async () => (await import('./components/openSiteComponents.ts')).openSiteComponents(),
})
