import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import { toProtocolUrl } from '../../../bridge/desktopApi.ts'
import { Refusal, startMakerService } from '../../../tests/services/makerService.ts'
import { createFill } from '../../fills/createFill.ts'
import { getLayerFills } from '../../layers/fillLists.ts'
import { makerSettings } from '../../services/app/makerServices.ts'
import { toastService, type ToastMessage } from '../../services/app/toastService.ts'
import { FakeHostFiles } from '../../services/projectFolder/storage/fakeHostFiles.ts'
import { healProxyVideoFillsInSlides } from '../../services/transcode/proxyVideoHeal.ts'
import { box, openSlides, slideOf } from '../editorStore/storeFixture.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { addMediaToOpenSlide } from './placeOnOpenSlide.ts'

const { getState } = useEditorStore
const [folder, remote] = ['/d/Hesk Editor/Downloads/easter', '/vty-content/easter']
const [preview, full] = ['previews/videos/waves 1.webm', 'exports/hd/waves.mp4']
const urlOf = (relPath: string) => toProtocolUrl(`${folder}/${relPath}`)

async function browsedPack() {
  const clip = { type: 'clip', clipMeta: { renditions: { hd: { path: full } }, preview: { video: preview } } }
  const service = await startMakerService({
    [`${remote}/project.hesk`]: {
      type: 'project',
      id: 'abc',
      name: 'Easter',
      files: [{ filename: 'waves.hesk', type: 'clip' }],
    },
    [`${remote}/files/waves.hesk`]: clip,
    [`${remote}/${full}`]: Buffer.from('film'),
  })
  Object.assign(makerSettings, service.settings)
  const disk = new FakeHostFiles()
  disk.put(`${folder}/files/waves.hesk`, clip)
  vi.stubGlobal('desktopAPI', {
    isDesktopHost: true,
    fs: disk.fs,
    asset: { toProtocolUrl },
    getDocumentsPath: async () => '/d',
  })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  return service
}
afterEach(() => void vi.unstubAllGlobals())

it('fetches the full clip once for all slides that show its preview, and leaves a preview that has none', async () => {
  const service = await browsedPack()
  const showing = (relPath: string) => ({
    layers: [box('a', { fills: [createFill('video', { video: { src: urlOf(relPath) } })] })],
  })
  const slides = [showing('previews/videos/unknown.webm'), showing(preview), { variants: { key: showing(preview) } }]
  const [upgrades] = await Promise.all([healProxyVideoFillsInSlides(slides), healProxyVideoFillsInSlides(slides)])
  expect(upgrades).toMatchObject([{ fromSrc: urlOf(preview), toSrc: urlOf(full), library: { packSlug: 'easter' } }])
  expect(service.callsTo(`${remote}/${full}`)).toHaveLength(1)
})

it('keeps the preview when the download fails, and swaps it on a retry while another slide is open', async () => {
  const service = await browsedPack()
  service.answers[`${remote}/${full}`] = new Refusal(404)
  const notes: ToastMessage[] = []
  onTestFinished(toastService.subscribe((note) => notes.push(note)))
  openSlides(['one', 'two'].map((id) => slideOf(id, { 'en.hd.main': [] })))
  const library = { projectId: 'p', packSlug: 'easter', relPath: full }
  await addMediaToOpenSlide({ kind: 'video', name: 'Waves', src: urlOf(preview), library }, 'layer', null)
  await vi.waitFor(() => expect(notes.at(-1)!.message).toContain(`Couldn't download "Waves"`))
  await getState().setActiveSlide('two')
  const shown = () => getLayerFills(getState().slides[0]!.variants['en.hd.main']!.layers[0]!)[0]!.video!.src
  expect(shown()).toBe(urlOf(preview))
  service.answers[`${remote}/${full}`] = Buffer.from('film')
  notes.at(-1)!.action!.onClick()
  await vi.waitFor(() => expect(shown()).toBe(urlOf(full)))
})
