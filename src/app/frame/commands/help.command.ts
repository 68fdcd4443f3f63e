import { openWebAddress } from '../../../services/app/openWebAddress.ts'
import { command } from '../../../ui/commands/command.ts'
import { openAbout } from '../../../ui/requests/panelRequests.ts'
import { makerSettings } from '../../../services/app/makerServices.ts'
import { toastService } from '../../../services/app/toastService.ts'

function openIfSet(address: string | undefined, what: string): void {
  if (address) openWebAddress(address)
  else toastService.info(`No address is set for ${what} in this installation.`)
}

export default [
  command({ id: 'website', run: () => openIfSet(makerSettings.WEBSITE_ADDRESS, 'the website') }),
  command({ id: 'developer-docs', run: () => openIfSet(makerSettings.DEVELOPER_DOCS_ADDRESS, 'the developer docs') }),
  command({ id: 'about', run: openAbout }),
]
