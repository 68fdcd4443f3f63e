import { command } from '../../../ui/commands/command.ts'
import { framePorts } from '../../../ui/requests/framePorts.ts'
import { openOutputsPanel, openSettings } from '../../../ui/requests/panelRequests.ts'

export default [
  command({
    id: 'settings',
    whileTyping: true,
    run: () => openSettings(),
  }),
  command({ id: 'open-forms', whileTyping: true, run: () => openSettings('forms') }),
  command({
    id: 'outputs:open',
    whileTyping: true,
    isThere: () => framePorts().OutputsPanel !== null,
    run: () => openOutputsPanel(),
  }),
]
