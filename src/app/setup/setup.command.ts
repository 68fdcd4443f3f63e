import { hasHost } from '../../services/app/hasHost.ts'
import { command } from '../../ui/commands/command.ts'
import { openSetupAssistant } from '../../ui/requests/panelRequests.ts'

export default command({ id: 'setup-assistant', isThere: hasHost, run: () => openSetupAssistant() })
