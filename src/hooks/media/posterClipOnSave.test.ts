import sharp from 'sharp'
import { expect, it, onTestFinished, vi } from 'vitest'
import { startInTestFolder } from '../../../host/files/testFolders.ts'
import { registerFsHandlers } from '../../../host/ipc/fsHandlers.ts'
import { registerMediaHandlers } from '../../../host/ipc/mediaHandlers.ts'
import { createFill } from '../../fills/createFill.ts'
import { previewPorts } from '../../previews/previewPorts.ts'
import { ProjectService, setCurrentProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { DesktopStorageBackend } from '../../services/projectFolder/storage/desktopStorageBackend.ts'
import { box, openSlides, slideOf } from '../editorStore/storeFixture.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { refreshGenerativePostersOnSave } from './posterClipOnSave.ts'

const { getState } = useEditorStore
const generated = (id: string, color: string) => {
  const video = { source: { kind: 'generative' as const, recipe: { generator: 'sea/waves', colors: [{ color }] } } }
  return { shape: { type: 'rect' as const, fills: [{ ...createFill('video', { video }), id }] } }
}

it('films each generated background once, and gives none a film of what it no longer is', async () => {
  const host = startInTestFolder()
  registerFsHandlers(host)
  registerMediaHandlers(host)
  vi.stubGlobal('desktopAPI', { ...host.page, getUserDataPath: async () => host.at('data') })
  const project = new ProjectService('', new DesktopStorageBackend(host.at('home', 'p')))
  setCurrentProjectService(project)
  onTestFinished(async () => {
    setCurrentProjectService(null)
    vi.unstubAllGlobals()
    await host.end()
  })
  const layers = ['kept', 'changed'].map((id) => box(id, { width: 64, height: 36, ...generated(id, '#f00') }))
  openSlides([slideOf('s', { 'en.hd.main': layers })])
  const render = vi.spyOn(previewPorts, 'render').mockImplementation(async ({ layers: [poster], targetSize }) => {
    if (poster!.id.endsWith('changed')) getState().updateLayer('changed', generated('changed', '#00f'))
    const frame = sharp({ create: { ...targetSize, channels: 3, background: 'red' } })
    return new Blob([new Uint8Array(await frame.png().toBuffer())])
  })
  await Promise.all([refreshGenerativePostersOnSave(), refreshGenerativePostersOnSave()])
  const [kept, changed] = getState().layers.map(({ shape }) => shape!.fills![0]!.video!)
  expect(changed!.assetHash).toBeUndefined()
  const path = (await project.assetService.getAssetFilePath(kept!.assetHash!))!
  expect(path).toMatch(/generative-poster-sea_waves-\w{8}\.mp4$/)
  expect(await host.page.ffmpeg.probe(path)).toMatchObject({ width: 64, duration: 2 })
  expect(
    render.mock.calls.filter(
      ([
        {
          layers: [poster],
        },
      ]) => poster!.id.endsWith('kept'),
    ),
  ).toHaveLength(1)
})
