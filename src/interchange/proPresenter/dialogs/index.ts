import { filePorts } from '../../../projects/files/filePorts.ts'

filePorts.join({
  async saveToProPresenter({ name, path }) {
    const { saveToProPresenterLibrary } = await import('../saveToLibrary.ts')
    const { success, message } = await saveToProPresenterLibrary('design', name, { path })
    return { ok: success, message }
  },
})

export { ProPresenterDialogs } from './ProPresenterDialogs.tsx'
