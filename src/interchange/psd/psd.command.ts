import { command } from '../../ui/commands/command.ts'
import { pickFiles } from '../../services/app/pickFiles.ts'
import { requestPsdImport } from './psdRequest.ts'

export default command({
  id: 'import-psd',
  run: async () => requestPsdImport(await pickFiles('.psd,.psb', { isMultiple: true })),
})
