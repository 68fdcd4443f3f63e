import { openWebAddress } from '../../../services/app/openWebAddress.ts'
import { command } from '../../commands/command.ts'
import { openAbout } from '../panelRequests.ts'

const website = (import.meta.env?.VITE_WEBSITE_ADDRESS as string | undefined) ?? 'https://hesk.example'
const developerDocs =
  (import.meta.env?.VITE_DEVELOPER_DOCS_ADDRESS as string | undefined) ?? 'https://docs.hesk.example'

export default [
  command({ id: 'website', run: () => openWebAddress(website) }),
  command({ id: 'developer-docs', run: () => openWebAddress(developerDocs) }),
  command({ id: 'about', run: openAbout }),
]
