import { afterEach, expect, it, vi } from 'vitest'
import { createFill } from '../../fills/createFill.ts'
import type { VideoFill } from '../../fills/fill.ts'
import { box } from '../../hooks/editorStore/storeFixture.ts'
import { slideBuildStepCount } from '../../layers/buildSteps.ts'
import { createTextLayer } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import { findLeadVideoFill } from '../../layers/leadVideo.ts'
import { zoneAt } from './useMediaDropOnSlides.ts'
import { formatLength } from '../../services/app/amountTexts.ts'
import { playedSeconds, probeVideoDuration } from './videoLengths.ts'

const clip = (id: string, video: Partial<VideoFill>, fields: Partial<Layer> = {}) =>
  box(id, { shape: { type: 'rect', fills: [createFill('video', { video: { src: id, ...video } })] }, ...fields })

it('takes the length of the background clip, else of the first one', () => {
  const [first, paper] = [
    clip('a', { playbackMode: 'once' }),
    clip('b', { playbackMode: 'bounce' }, { tier: 'background' }),
  ]
  expect(findLeadVideoFill([box('x'), first])).toMatchObject({ layerId: 'a', src: 'a', looping: false })
  expect(findLeadVideoFill([first, paper])).toMatchObject({ layerId: 'b', looping: true })
  expect(findLeadVideoFill([box('x')])).toBeNull()
  expect(findLeadVideoFill([clip('m', { source: { kind: 'generative', recipe: {} } })])).toBeNull()
})

it.each([
  [{}, 60],
  [{ startTime: 10, endTime: 30, playbackRate: 2 }, 10],
  [{ startTime: 50, endTime: 40 }, 10],
  [{ endTime: 90, playbackRate: 0 }, 60],
])('plays %o of a minute for %s seconds', (part, seconds) => expect(playedSeconds(60, part)).toBe(seconds))

it('writes lengths as clocks do', () => {
  expect([7.4, 59.6, 750, 3725].map(formatLength)).toEqual(['0:07', '1:00', '12:30', '1:02:05'])
})

it('counts the clicks of steps and of lines that come one by one', () => {
  const stepped = { ...box('a'), buildStep: 2 } as Layer
  const text = createTextLayer(0, 0, 'one\ntwo\nthree')
  const lines = { ...text, text: { ...text.text!, revealBy: 'line' } }
  expect(slideBuildStepCount([box('x')])).toBe(0)
  expect(slideBuildStepCount([stepped])).toBe(2)
  expect(slideBuildStepCount([stepped, lines])).toBe(3)
})

it('makes slides at the edges of a tile, and drops onto it elsewhere', () => {
  expect([5, 50, 95].map((y) => zoneAt(y, 100))).toEqual(['before', 'body', 'after'])
})

afterEach(() => vi.unstubAllGlobals())
it('measures a clip once, however many ask, and again only after a failure', async () => {
  const made: EventTarget[] = []
  const createElement = () => {
    const video = Object.assign(new EventTarget(), { duration: 12, removeAttribute() {}, load() {} })
    made.push(video)
    return video
  }
  vi.stubGlobal('document', { createElement })
  const failed = probeVideoDuration('k', 'clip.mp4')
  made[0]!.dispatchEvent(new Event('error'))
  expect(await failed).toBeNull()
  const both = [probeVideoDuration('k', 'clip.mp4'), probeVideoDuration('k', 'clip.mp4')]
  made[1]!.dispatchEvent(new Event('loadedmetadata'))
  expect(await Promise.all(both)).toEqual([12, 12])
  expect(await probeVideoDuration('k', 'clip.mp4')).toBe(12)
  expect(made).toHaveLength(2)
})
