import { afterEach, expect, it, vi } from 'vitest'
import { forgetEverything, setState } from '../../hooks/saving/savingFixture.ts'
import type { Layer } from '../../layers/layer.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import { ProjectService, setCurrentProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { TroubledBackend } from '../../services/projectFolder/storage/troubledBackend.ts'
import { removeFromPicture, runGenerativeExpand } from './hostedTools.ts'

afterEach(() => {
  forgetEverything()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

const layer = { id: 'photo', type: 'image', width: 4, height: 4, image: { src: 'photo.png' } } as unknown as Layer
const marked = { alpha: new Uint8Array(16).fill(255), width: 4, height: 4 }

it.each([
  ['Remove', () => removeFromPicture(layer, marked)],
  ['Generative Expand', () => runGenerativeExpand(layer, 2, { x: 0, y: 0 })],
])('%s asks whether the picture may be sent only when somebody is signed in', async (_name, run) => {
  let refusal: string | null = 'Sign in first'
  vi.stubGlobal('desktopAPI', { ai: { briaRefusal: () => Promise.resolve(refusal) } })
  vi.stubGlobal(
    'Image',
    class {
      naturalWidth = 4
      naturalHeight = 4
      decode = () => Promise.resolve()
    },
  )
  setCurrentProjectService(new ProjectService('', new TroubledBackend()))
  setState({ layers: [layer] })
  const asked = vi.spyOn(confirmService, 'confirm').mockResolvedValue(false)
  await expect(run()).rejects.toThrow('Sign in first')
  expect(asked).not.toHaveBeenCalled()
  refusal = null
  await run()
  expect(asked).toHaveBeenCalledOnce()
})
