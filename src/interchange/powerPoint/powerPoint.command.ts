import { command } from '../../ui/commands/command.ts'
import { requestDeckImport } from '../decks/importRequest.ts'

export default command({ id: 'import-powerpoint', run: () => requestDeckImport('powerPoint') })
