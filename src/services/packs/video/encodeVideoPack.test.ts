import { afterEach, expect, it, vi } from 'vitest'
import type { VideoProbe } from '../../../../bridge/areas/media.ts'
import { FakeHostFiles } from '../../projectFolder/storage/fakeHostFiles.ts'
import {
  encodeVideoPack,
  readPackClipManifest,
  scanVideoPackOutputs,
  type EncodingSettings,
} from './encodeVideoPack.ts'
import { createVideoEntry, type VideoEntry } from './videoPackLayout.ts'
import { buildPublishedDownloads, clipsFromPackManifest } from './videoPackRecords.ts'

const hd = { width: 1920, height: 1080, duration: 0.5, codec: 'h264', pixFmt: 'yuv420p' } as VideoProbe
const entriesOf = (...sources: [string, VideoProbe][]) =>
  sources.reduce<VideoEntry[]>((all, [path, probe]) => [...all, createVideoEntry(path, probe, all)], [])

/** Each output holds the name of what it was made from. */
function packProject() {
  const disk = new FakeHostFiles()
  const made: string[] = []
  disk.put('/p/project.hesk', { id: 'own', files: [{ filename: 'cover.hesk', type: 'design', order: 0 }] })
  const make = (step: string) => async (from: string, to: string) => {
    made.push(`${step} ${to.slice('/p/'.length)}`)
    disk.put(to, from.padEnd(1024))
  }
  const withOptions = (step: string) => (options: { inputPath: string; outputPath: string }) =>
    make(step)(options.inputPath, options.outputPath)
  const ffmpeg = {
    transcode: withOptions('transcode'),
    preview: withOptions('preview'),
    thumbnail: make('thumbnail'),
    still: make('still'),
    probe: async () => hd,
  }
  vi.stubGlobal('desktopAPI', { fs: { ...disk.fs, copyFile: make('copy') }, ffmpeg })
  const plan = (videos: VideoEntry[], packName = 'Sky') => ({ packName, videos, outputDir: '/p' })
  const encode = (...pack: Parameters<typeof plan>) => {
    made.length = 0
    return encodeVideoPack({
      ...plan(...pack),
      encodingSettings: { thumbnailOffset: 1 } as EncodingSettings,
      onProgress: () => {},
    })
  }
  return { disk, made, plan, encode }
}
afterEach(() => void vi.unstubAllGlobals())

it('makes each output once, and goes on from the last run without the sources, also under a new name', async () => {
  const { disk, made, plan, encode } = packProject()
  const { fileList } = await encode(
    entriesOf(['/in/Loop.mp4', hd], ['C:\\in\\loop.mov', { ...hd, width: 3840, height: 2160 }]),
  )
  expect(made.slice(0, 3)).toEqual([
    'copy exports/HD/01_Sky_HD.mp4',
    'transcode exports/HD/02_Sky_HD.mp4',
    'transcode exports/4K/02_Sky_4K.mp4',
  ])
  expect(disk.json('/p/project.hesk')).toMatchObject({
    id: 'own',
    files: [{ filename: 'loop.hesk' }, { filename: 'loop (2).hesk' }, { filename: 'cover.hesk', order: 2 }],
    exportVariants: { HD: { totalSize: 2048 }, '4K': { totalSize: 1024 } },
  })
  const published = buildPublishedDownloads(
    'Sky',
    'sky',
    fileList.map(({ relativePath: path }) => ({ path, size: 1 })),
  )
  expect(published.formats.map(({ label }) => label)).toEqual(['Stills', 'HD (1920×1080)', '4K (3840×2160)'])

  const restored = clipsFromPackManifest((await readPackClipManifest('/p'))!)
  expect((await scanVideoPackOutputs(plan(restored))).complete).toBe(true)
  disk.put('/p/exports/Stills/01_Sky.jpg', 'cut short')
  await encode(restored, 'Sea')
  expect(made).toEqual(['still exports/Stills/01_Sea.jpg'])
  expect(disk.json('/p/files/loop.hesk')).toMatchObject({
    clipMeta: { durationMs: 500, renditions: { hd: { size: 1024 } } },
  })
})

it("never takes the outputs of a removed clip for a new one's, and refuses a clip below HD", async () => {
  const { disk, made, plan, encode } = packProject()
  await encode(entriesOf(['/in/Old.mp4', hd]))
  const replaced = entriesOf(['/in/New.mp4', hd])
  expect((await scanVideoPackOutputs(plan(replaced))).found.join()).not.toContain('exports/')
  await encode(replaced)
  expect([made.length, disk.files.has('/p/files/old.hesk')]).toEqual([4, false])
  await expect(encode(entriesOf(['/in/Small.mp4', { ...hd, width: 1280, height: 720 }]))).rejects.toThrow('below HD')
})
