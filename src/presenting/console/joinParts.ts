/** Posting, and what outputs report, join the console's ports by being loaded. */
import './outputReports.ts'
import { OutputsMenu } from './screens/OutputsMenu.tsx'
import { consoleParts } from './screens/parts.ts'

consoleParts.OutputsMenu = OutputsMenu
