import { hasHost } from '../../services/app/hasHost.ts'
import { command } from '../commands/command.ts'
import { openSetupAssistant } from '../frame/panelRequests.ts'

export default command({ id: 'setup-assistant', isThere: hasHost, run: () => openSetupAssistant() })
