import { command } from '../../commands/command.ts'
import { framePorts } from '../../ports.ts'
import { openOutputs, openSettings } from '../panelRequests.ts'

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
    run: () => openOutputs(),
  }),
]
