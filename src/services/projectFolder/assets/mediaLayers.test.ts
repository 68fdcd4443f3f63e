import { expect, it } from 'vitest'
import { createFill } from '../../../fills/createFill.ts'
import { createShapeLayer } from '../../../layers/factories.ts'
import type { Layer } from '../../../layers/layer.ts'
import {
  createBackgroundLayer,
  createMediaLayer,
  placeMediaOnSlide,
  replaceLayerMedia,
  replaceMediaSources,
} from './mediaLayers.ts'
import type { PlaceableMedia } from './placeableMedia.ts'

const canvasSize = { width: 1920, height: 1080 }
const photo: PlaceableMedia = { kind: 'image', src: 'new.jpg', assetHash: 'h' }
const box = (fields: Partial<Layer>): Layer => ({ ...createShapeLayer(0, 0, 'rect'), ...fields })

it.each([
  [{ width: 3840, height: 2160 }, [0, 0, 1920, 1080]],
  [{ width: 640, height: 480 }, [640, 300, 640, 480]],
  [undefined, [0, 0, 1920, 1080]],
])('puts media of size %j in the middle, never enlarged', (naturalSize, expected) => {
  const { x, y, width, height } = createMediaLayer({ media: photo, canvasSize, ...(naturalSize && { naturalSize }) })
  expect([x, y, width, height]).toEqual(expected)
})

it.each([
  [undefined, { playbackMode: 'loop', muted: true }],
  [{ hasAudio: true }, { playbackMode: 'once', muted: false }],
])('plays a clip with the probe %j as one expects', (clipProbe, expected) => {
  const media: PlaceableMedia = { kind: 'video', src: 'a.mp4', ...(clipProbe && { clipProbe }) }
  expect(createMediaLayer({ media, canvasSize }).shape!.fills![0]!.video).toMatchObject(expected)
})

it('places media on a slide of a file, with one background at most', () => {
  const old = { ...createBackgroundLayer({ canvasSize, kind: 'color' }), id: 'old', zIndex: -5 }
  const layers = [old, box({ id: 'a', zIndex: 7 })]
  const slide = { id: 's', name: 's', order: 0, variants: { 'en.hd.main': { canvasSize, layers } } }
  const file = { slides: [{ ...slide, primaryLanguage: 'en', primaryFormatId: 'hd' }] }
  const placed = (placement: string) =>
    placeMediaOnSlide(file, 's', photo, placement)!.slides![0]!.variants['en.hd.main']!.layers
  expect(placed('background').map((layer) => [layer.id, layer.zIndex])).toEqual([
    ['old', -5],
    ['a', 7],
  ])
  expect(placed('background')[0]!.shape!.fills![0]!.image).toEqual({ src: 'new.jpg', fit: 'cover', assetHash: 'h' })
  expect(placed('foreground').at(-1)!.zIndex).toBe(8)
  expect(file.slides[0]!.variants['en.hd.main'].layers).toBe(layers)
  expect(placeMediaOnSlide(file, 'gone', photo, 'background')).toBeNull()
})

it('shows new media plainly, in the fill that is seen', () => {
  const moved = { src: 'old.jpg', fit: 'contain', panX: 4, zoom: 2, backgroundRemoval: {}, alt: 'x' }
  const image = replaceLayerMedia(box({ type: 'image', image: moved }), photo).image
  expect(image).toEqual({ src: 'new.jpg', fit: 'cover', assetHash: 'h', alt: 'x' })

  const hidden = createFill('image', { image: { src: 'hidden.jpg' }, visible: false })
  const seen = createFill('image', { image: { src: 'old.jpg', position: { x: 1, y: 1 } }, opacity: 0.5 })
  const [first, second] = replaceLayerMedia(box({ shape: { type: 'rect', fills: [hidden, seen] } }), photo).shape!
    .fills!
  expect(first).toBe(hidden)
  expect(second).toMatchObject({ id: seen.id, opacity: 0.5, image: { src: 'new.jpg', fit: 'cover' } })
  expect(second!.image!.position).toBeUndefined()
})

it('follows a source through several replacements, and copies only what changes', () => {
  const video = { src: 'a', startTime: 2, endTime: 5, assetRef: { swatchId: 's' } }
  const layers = [box({ id: 'v', fills: [createFill('video', { video })] }), box({ id: 'other' })]
  const next = replaceMediaSources(layers, [
    { fromSrc: 'a', toSrc: 'b' },
    { fromSrc: 'b', toSrc: 'c' },
  ])
  expect(next[0]!.fills![0]!.video).toEqual({ src: 'c' })
  expect(next[1]).toBe(layers[1])
  expect(replaceMediaSources(layers, [{ fromSrc: 'x', toSrc: 'y' }])).toBe(layers)
})
