import { execFileSync } from 'node:child_process'
import { readdirSync, readFileSync } from 'node:fs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startInTestFolder } from '../../../host/files/testFolders.ts'
import { registerFsHandlers } from '../../../host/ipc/fsHandlers.ts'
import { registerMediaHandlers } from '../../../host/ipc/mediaHandlers.ts'
import { createFill } from '../../fills/createFill.ts'
import type { VideoFill } from '../../fills/fill.ts'
import { needsTvBake, tvBakeEditSignature } from '../../fills/videoBakeEdit.ts'
import { createShapeLayer } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import type { AssetService } from '../projectFolder/assets/AssetService.ts'
import { getAssetServiceForProjectPath } from '../projectFolder/assets/assetServices.ts'
import { deliveryPorts } from './deliveryPorts.ts'
import { getRenditionProgress, subscribeRenditionProgress } from './renditionProgress.ts'
import { findScreenRendition, whenScreenRenditionReady } from './screenRendition.ts'
import { __resetTvBakedClipEdits, knownTvBakedVideo, settleTvBakedVideos } from './tvBakedClipEdits.ts'
import { desktopVideoStillExtractor, posterBakeLayers, posterSecondsFor } from './videoPosterStills.ts'
import { resumeRenditions } from './videoRenditions.ts'
import { reconcileVideoWarnings, VIDEO_WARNING_TAG } from './videoWarnings.ts'
import { createDefaultConfig, saveConfig } from '../app/config.ts'

let host: ReturnType<typeof startInTestFolder>
let assets: AssetService
beforeEach(() => {
  host = startInTestFolder()
  registerFsHandlers(host)
  registerMediaHandlers(host)
  vi.stubGlobal('desktopAPI', host.page)
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  assets = getAssetServiceForProjectPath(host.at('home', 'Sunday 1'))!
})
afterEach(async () => {
  vi.unstubAllGlobals()
  await host.end()
})

const stored = () => readdirSync(host.at('home', 'Sunday 1', 'assets')).toSorted()
const settled = (hash: string) => vi.waitFor(() => expect(getRenditionProgress(hash)).toBeUndefined())
async function bring(name: string, options: string, seconds = 2) {
  const path = host.at('home', name)
  const input = ['-f', 'lavfi', '-i', `testsrc=s=64x36:r=25:d=${seconds}`]
  execFileSync('ffmpeg', ['-v', 'error', ...input, ...options.split(' '), path])
  const { hash } = (await assets.importFileFromPath(path, { name, type: '' }))!
  return { hash, path, url: (await assets.getAssetUrl(hash))! }
}
const [playable, unplayable] = ['-pix_fmt yuv420p -movflags +faststart', '-c:v prores']

it('gives a clip that no screen plays a rendition, which players get in its place', async () => {
  const { hash, path, url } = await bring('my clip.mov', unplayable)
  expect(getRenditionProgress(hash)).toBe(0)
  const wanted = (await findScreenRendition(url))!
  expect(wanted).toMatchObject({ assetHash: hash, url: null })
  const played = await whenScreenRenditionReady(url, wanted)
  await settled(hash)
  const { h264 } = (await assets.getAssetEntry(hash))!.renditions!
  expect(played).toBe(await assets.getAssetUrl(h264!))
  const facts = await host.page.ffmpeg.probe((await assets.getAssetFilePath(h264!))!)
  expect(facts).toMatchObject({ codec: 'h264', width: 64, fps: 25 })
  expect(stored()).toEqual([`${h264}.mp4`, 'my clip.mov'])
  expect(readFileSync((await assets.getAssetFilePath(hash))!).equals(readFileSync(path))).toBe(true)

  await assets.removeAllVideoRenditions()
  await resumeRenditions(assets, [hash])
  await settled(hash)
  expect((await findScreenRendition(url))?.url).toBeTruthy()
})

it.each([
  ['starts at once', playable, 0],
  ['has its index at the end', '-pix_fmt yuv420p', 1],
])('plays the original of a clip that %s', async (_what, options, copies) => {
  const { hash, url } = await bring('clip.mp4', options)
  await settled(hash)
  expect(await assets.listVideoRenditions()).toHaveLength(copies)
  expect(await findScreenRendition(url)).toBeNull()
})

it('keeps no rendition of a clip that was deleted meanwhile', async () => {
  const transcodeRendition: typeof host.page.ffmpeg.transcodeRendition = async (job) => {
    await host.page.ffmpeg.transcodeRendition(job)
    await assets.deleteAsset((await assets.getAllAssets())[0]!.hash)
  }
  vi.stubGlobal('desktopAPI', { ...host.page, ffmpeg: { ...host.page.ffmpeg, transcodeRendition } })
  await settled((await bring('clip.mov', unplayable)).hash)
  expect([stored(), await assets.getAllAssets()]).toEqual([[], []])
})

it('tells why a clip gets no rendition', async () => {
  vi.stubGlobal('desktopAPI', { ...host.page, freeDiskSpace: async () => 0 })
  const problems: unknown[] = []
  const end = subscribeRenditionProgress(({ name }, ending) => ending && problems.push([name, ending.problem]))
  await settled((await bring('clip.mov', unplayable)).hash)
  end()
  expect(problems).toEqual([['clip.mov', 'The disk is too full.']])
  expect(stored()).toEqual(['clip.mov'])
})

it('bakes equal edits once, also across runs, and knows the address once the film is sent', async () => {
  const { hash: sourceHash } = await bring('clip.mp4', playable)
  const sent = vi.spyOn(deliveryPorts, 'ensureRuntimeVideoUpload')
  const edit = { startTime: 1.5 }
  const edits = [edit, { ...edit, playbackRate: 1.0005 }, { startTime: 0.01 }].map((one) => ({ sourceHash, edit: one }))
  await settleTvBakedVideos(assets, 'session', edits)
  expect(sent).toHaveBeenCalledTimes(1)
  const { assetHash } = sent.mock.calls[0]![0]
  expect((await host.page.ffmpeg.probe((await assets.getAssetFilePath(assetHash))!)).duration).toBeCloseTo(0.5, 1)
  expect(knownTvBakedVideo(sourceHash, edit, 'session')).toBeNull()
  vi.spyOn(deliveryPorts, 'runtimeVideoUploadState').mockReturnValue({ state: 'done', url: 'https://sent.example' })
  __resetTvBakedClipEdits()
  vi.stubGlobal('desktopAPI', { ...host.page, ffmpeg: {} })
  await settleTvBakedVideos(assets, 'session', edits)
  expect(knownTvBakedVideo(sourceHash, edit, 'session')).toBe('https://sent.example')
  expect(stored()).toHaveLength(2)
})

it.each([
  [{ fadeIn: 1, playbackMode: 'loop' }, false],
  [{ fadeOut: 1, playbackMode: 'once' }, true],
  [{ flipX: 'true' as never, playbackRate: -2 }, false],
  [{ endTime: 0 }, true],
] as const)('bakes %j: %s', (edit, isBaked) => {
  expect(needsTvBake(edit)).toBe(isBaked)
  expect(tvBakeEditSignature(edit) !== tvBakeEditSignature({})).toBe(isBaked)
})

const showing = (video: VideoFill, visible = true): Layer => ({
  ...createShapeLayer(0, 0, 'rect'),
  shape: { type: 'rect', fills: [createFill('video', { video, visible })] },
})
it('puts stills in the place of clips, and forgets them with their clip', async () => {
  const workspace = host.at('home', 'Sunday 1')
  vi.stubGlobal('localStorage', { setItem: () => {} })
  await saveConfig({ ...createDefaultConfig(), libraryPath: workspace })
  const { hash, url, path } = await bring('short.mp4', playable, 0.4)
  const deps = { resolveSrc: ({ src }: VideoFill) => src, extractStill: desktopVideoStillExtractor()! }
  const others = [showing({ src: url }, false), showing({ source: { kind: 'live-input', ref: 'camera' } })]
  const [baked, ...same] = (await posterBakeLayers([showing({ src: url, scale: 2 }), ...others], deps))!
  const image = { src: url.replace('.mp4', '.poster.0_0.jpg'), fit: 'cover', scale: 2 }
  expect(baked!.shape!.fills).toEqual([expect.objectContaining({ type: 'image', image })])
  expect(same[0] === others[0] && same[1] === others[1]).toBe(true)
  expect([{}, { startTime: 0.4, endTime: 1 }, { posterTime: 0 }].map(posterSecondsFor)).toEqual([1, 0.7, 0])
  expect(stored()).toEqual(['short.mp4', 'short.poster.0_0.jpg'])
  // A clip of this computer that a project only names gets nothing written beside it.
  expect(await deps.extractStill(path, 0)).toContain('previews')
  expect(readdirSync(host.at('home')).filter((name) => name.includes('poster'))).toEqual([])
  await assets.deleteAsset(hash)
  expect(stored()).toEqual([])
})

it('takes back the warnings of layers whose clips have been delivered', () => {
  const sources = {
    sent: 'https://cdn.example/a.mp4',
    local: 'hesk-asset://local/a.mp4',
    odd: 'https://c.example/a.avi',
  }
  const layers = Object.entries(sources).map(([id, src]) => ({ ...showing({ src }), id }))
  const warnings = ['sent', 'local', 'odd', 'gone'].map(
    (id) => `${VIDEO_WARNING_TAG}: slide s variant k layer ${id} — …`,
  )
  const reconciled = reconcileVideoWarnings({ warnings, slides: [{ id: 's', variants: { k: { layers } } }] })
  expect(reconciled.warnings).toEqual(warnings.slice(1))
  expect(reconcileVideoWarnings(reconciled)).toBe(reconciled)
})
