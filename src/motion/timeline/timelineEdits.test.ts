import { expect, it } from 'vitest'
import { createFill } from '../../fills/createFill.ts'
import { createShapeLayer } from '../../layers/factories.ts'
import { getLayerFills, withLayerFills } from '../../layers/fillLists.ts'
import type { StoreSlide } from '../../model/records.ts'
import { createMainVariant } from '../../model/slides.ts'
import { clipOfLayers } from './slideClip.ts'
import {
  bladeTimeline,
  cutPointsOf,
  insertSlideIntoTimeline,
  removeTimelineClip,
  rippleTrimTimeline,
  rollTimelineCut,
  type TimelineEditResult,
} from './timelineEdits.ts'

const video = { src: 'a.mp4', playbackMode: 'once', startTime: 1, endTime: 5 } as const
function slide(id: string, hasClip: boolean, more: object = {}): StoreSlide {
  const shape = createShapeLayer(0, 0, 'rect', [], '#000000')
  const layers = hasClip
    ? [{ ...shape, ...withLayerFills(shape, [createFill('video', { video: { ...video, ...more } })]) }]
    : []
  const variants = { 'en.hd.main': createMainVariant('en', 'hd', layers, { width: 16, height: 9 }) }
  return { id, name: id, order: 0, createdAt: 0, primaryLanguage: 'en', primaryFormatId: 'hd', layers, variants }
}
const doc: TimelineEditResult = {
  slides: [slide('a', true), slide('b', true), slide('c', false)],
  timeline: {
    cues: ['a', 'b', 'c'].map((slideId, at) => ({ id: slideId, slideId, atMs: at * 4000 })),
    clearCues: [{ id: 'clear', atMs: 9000, kind: 'all' }],
    endMs: 12_000,
  },
}
const points = ({ slides }: TimelineEditResult) =>
  slides.map(({ layers }) => clipOfLayers(layers)).flatMap((clip) => (clip ? `${clip.startTime}-${clip.endTime}` : []))

it('splits a clip into two slides, and a slide without one into two cues', () => {
  expect(points(bladeTimeline(doc, 1500)!)).toEqual(['1-2.5', '2.5-5', '1-5'])
  expect(bladeTimeline(doc, 10_000)).toMatchObject({
    slides: doc.slides,
    timeline: { cues: { 3: { slideId: 'c', continues: true } } },
  })
  expect(bladeTimeline(doc, 4050)).toBeNull()
})

it('keeps the fades and the poster of a clip that is split where they belong', () => {
  const more = { fadeIn: 1, fadeOut: 2, posterTime: 1.5 }
  const whole = { ...doc, slides: [slide('a', true, more), ...doc.slides.slice(1)] }
  const halves = bladeTimeline(whole, 1500)!.slides.slice(0, 2)
  const videos = halves.map(({ layers }) => getLayerFills(layers[0]!)[0]!.video!)
  expect(videos.map(({ fadeIn, fadeOut, posterTime }) => [fadeIn, fadeOut, posterTime])).toEqual([
    [1, 0, 1.5],
    [0, 2, undefined],
  ])
})

it('trims no further than the file begins, and moves the clears along', () => {
  const longer = rippleTrimTimeline(doc, 0, 'in', -5000)!
  expect([points(longer)[0], cutPointsOf(longer.timeline), longer.timeline.clearCues![0]!.atMs]).toEqual([
    '0-5',
    [0, 5000, 9000, 13_000],
    10_000,
  ])
  expect(points(rippleTrimTimeline(doc, 1, 'out', -9000)!)[1]).toBe('1-1.1')
})

it('rolls a cut and keeps the length', () => {
  const rolled = rollTimelineCut(doc, 0, -3000)!
  expect([points(rolled), cutPointsOf(rolled.timeline)]).toEqual([
    ['1-4', '0-5'],
    [0, 3000, 8000, 12_000],
  ])
})

it('inserts at the earlier of two cuts, and closes the gap of what is removed', () => {
  const more = insertSlideIntoTimeline(doc, slide('new', false), 6000, 1000)
  expect(more.slides.map(({ id }) => id).join()).toBe('a,new,b,c')
  expect(removeTimelineClip(more, 1)).toEqual(doc)
  const split = bladeTimeline(doc, 10_000)!
  const between = insertSlideIntoTimeline(split, slide('x', false), 10_000, 1000)
  const twice = insertSlideIntoTimeline(between, slide('y', false), 11_000, 1000)
  expect(twice.slides.map(({ id }) => id).join()).toBe('a,b,c,x,y')
  expect(twice.timeline.cues.map(({ slideId }) => slideId).join()).toBe('a,b,c,x,y,c')
})
