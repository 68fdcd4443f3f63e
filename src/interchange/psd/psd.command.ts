import { command } from '../../app/index.ts'
import { pickFiles } from '../../services/app/pickFiles.ts'
import { usePsdRequest } from './psdRequest.ts'

export default command({
  id: 'import-psd',
  run: async () => usePsdRequest.setState({ files: await pickFiles('.psd,.psb', { isMultiple: true }) }),
})
