import { expect, it } from 'vitest'
import type { VideoProbe } from '../../../bridge/areas/media.ts'
import type { VideoFill } from '../../fills/fill.ts'
import type { Layer } from '../../layers/layer.ts'
import type { ResolvedTransition } from '../../motion/resolved.ts'
import { classifySlideForQuickExport } from './classifySlide.ts'
import { planQuickExport, type FilmSlide } from './filmPlan.ts'

const canvas = { width: 1920, height: 1080 }
const layer = (more: object = {}): Layer =>
  ({ id: 'l', type: 'shape', x: 0, y: 0, ...canvas, rotation: 0, visible: true, opacity: 1, ...more }) as Layer
const filled = (fill: object, more: object = {}) =>
  layer({ shape: { type: 'rect', fills: [{ id: 'f', visible: true, opacity: 1, ...fill }] }, ...more })
const clip = (video: Partial<VideoFill> = {}, more: object = {}) =>
  filled({ type: 'video', video: { src: 'clip.mp4', fit: 'cover', ...video } }, more)
const words = layer({ type: 'text' })

it.each([
  ['words', [words], { kind: 'still' }],
  ['words that sway', [layer({ type: 'text', motion: { preset: 'sway' } })], { kind: 'moving' }],
  ['a clip alone', [clip(), { ...words, visible: false }], { kind: 'clip' }],
  ['a clip below words', [clip(), words], { kind: 'still', reason: 'clip-overlay' }],
  ['a small clip', [clip({}, { width: 900 })], { kind: 'still', reason: 'clip-not-full-bleed' }],
  ['a live picture', [clip({ source: { kind: 'live-input', ref: 1 } })], { kind: 'still', reason: 'clip-live-source' }],
  ['a keyed clip', [clip({ chromaKey: {} })], { kind: 'still', reason: 'clip-effects' }],
  ['a dimmed clip', [clip({}, { opacity: 0.5 })], { kind: 'still', reason: 'clip-effects' }],
])('tells how a film shows %s', (_what, layers, verdict) => {
  expect(classifySlideForQuickExport(layers, canvas)).toMatchObject(verdict)
})

const slide = (name: string, layers: Layer[], durationSec: number, transition: Partial<ResolvedTransition> = {}) =>
  ({
    slide: { slideId: name, slideName: name, layers, canvasSize: canvas, backgroundColor: '#ffffff' },
    durationSec,
    transition: { preset: 'cut', durationMs: 0, ...transition },
  }) as unknown as FilmSlide
const fade = { preset: 'dissolve', durationMs: 500 } as const

it('plans pieces of clips, pictures and what lies between them', async () => {
  const lengths = new Map([
    ['clip.mp4', 8],
    ['cut off.webm', 0],
  ])
  const probe = async (path: string) =>
    lengths.has(path) ? ({ duration: lengths.get(path), hasAudio: true } as VideoProbe) : null
  const plan = await planQuickExport(
    [
      slide('Welcome', [words], 4),
      slide('Clip', [clip({ startTime: 2, playbackRate: 2, muted: false })], 5, fade),
      slide('Gone', [clip({ src: 'gone.mp4' })], 0.4, fade),
      slide('Both', [clip(), words], 6),
      slide('Recorded', [clip({ src: 'cut off.webm' })], 5),
    ],
    { ...canvas, fps: 30 },
    { resolvePath: async ({ src = '' }) => src, probe },
  )
  expect(plan.blocks.map(({ durationSec }) => durationSec)).toEqual([4, 3, 0.4, 6, 5])
  expect(plan.blocks[1]!.clip).not.toHaveProperty('box')
  expect(plan.blocks[1]!.clip).toMatchObject({ trimInSec: 2, trimOutSec: 8, rate: 2, hasAudio: true, fit: 'cover' })
  // A fade never swallows a short slide.
  expect(plan.cuts).toEqual([
    { kind: 'xfade', name: 'fade', durationSec: 0.5 },
    { kind: 'xfade', name: 'fade', durationSec: 0.2 },
    { kind: 'cut' },
    { kind: 'cut' },
  ])
  expect(plan.durationSec).toBeCloseTo(17.7)
  expect(plan.warnings).toEqual([
    '"Gone" — media file is missing, exported as a black hold',
    '"Both" has more than its video on it, exported as a still picture',
  ])
  expect(plan.blocks[2]!.slide).toMatchObject({ backgroundColor: '#000000', backgroundEnabled: true })
})

it.each([
  ['is enlarged', { x: -1920, width: 3840, flipX: true }, { x: -1, y: 0, width: 2, height: 1 }],
  [
    'is cropped',
    { originalBounds: { width: 3840, height: 1080 }, cropOrigin: { x: 480, y: 0 } },
    { x: -0.25, y: 0, width: 2, height: 1 },
  ],
])('tells which part of a clip shows when it %s', async (_how, more, box) => {
  const files = { resolvePath: async () => 'a', probe: async () => ({ duration: 3, hasAudio: false }) as VideoProbe }
  const plan = await planQuickExport([slide('Clip', [clip({}, more)], 5)], { ...canvas, fps: 30 }, files)
  expect(plan.blocks[0]!.clip!.box).toEqual(box)
})

it('makes a slide that moves for long in stretches that go on from each other', async () => {
  const moving = slide('Sway', [layer({ type: 'text', motion: { preset: 'sway' } })], 12)
  const files = { resolvePath: async () => null, probe: async () => null }
  const plan = await planQuickExport([{ ...moving, offsetSec: 2 }], { ...canvas, fps: 30 }, files)
  expect(plan.blocks.map(({ offsetSec, durationSec }) => [offsetSec, durationSec])).toEqual([
    [2, 5],
    [7, 7],
  ])
  expect([plan.cuts.length, plan.durationSec]).toEqual([1, 12])
})

it('shows on a timeline what is left of a clip, then its last frame, and a loop again and again', async () => {
  const at = (offsetSec: number, one: FilmSlide): FilmSlide => ({ ...one, offsetSec })
  const trimmed = clip({ startTime: 1, endTime: 4, playbackMode: 'once', fadeIn: 1, fadeOut: 1, volume: 0.3 })
  const loop = clip({ src: 'loop.mp4', playbackMode: 'loop', fadeIn: 1, fadeOut: 1 })
  const plan = await planQuickExport(
    [at(0, slide('Clip', [trimmed], 10)), at(0, slide('Loop', [loop], 8.5, fade)), at(8.5, slide('Loop', [loop], 2))],
    { ...canvas, fps: 30 },
    { resolvePath: async ({ src = '' }) => src, probe: async () => ({ duration: 3, hasAudio: true }) as VideoProbe },
  )
  const parts = plan.blocks.map(({ durationSec, clip: part }) => {
    const { trimInSec, trimOutSec, fadeInSec, fadeOutSec } = part!
    return [durationSec, trimInSec, trimOutSec, fadeInSec, fadeOutSec]
  })
  expect(parts).toEqual([
    [10, 1, 4, 1, 1],
    [3, 0, 3, 1, 0],
    [3, 0, 3, 0, 0],
    [2.5, 0, 2.5, 0, 0],
    [0.5, 2.5, 3, 0, 0],
    [1.5, 0, 1.5, 0, 0],
  ])
  expect(plan.blocks[0]!.clip!.volume).toBe(0.3)
  expect(plan.cuts.map(({ kind }) => kind)).toEqual(['xfade', 'cut', 'cut', 'cut', 'cut'])
  expect(plan.durationSec).toBeCloseTo(20)
})
