import { expect, it } from 'vitest'
import { installPlaybackMode, type FillPlayback, type PlaybackMode } from './playbackModes.ts'
import { VideoFadeRegistry, videoFadeGain } from './videoFades.ts'

class Element extends EventTarget {
  currentTime = 0
  duration = 10
  paused = false
  seeking = false
  ended = false
  loop = false
  pause = () => void (this.paused = true)
  play = async () => void (this.paused = false)
  at(time: number): void {
    this.currentTime = time
    this.dispatchEvent(new Event('timeupdate'))
  }
  end(): void {
    this.currentTime = this.duration
    this.paused = true
    this.dispatchEvent(new Event('ended'))
  }
}
function playing(mode: PlaybackMode, bounds: FillPlayback['bounds']) {
  const element = new Element()
  const fill = { element: element as unknown as HTMLVideoElement, bounds }
  let endings = 0
  installPlaybackMode(fill, mode, () => endings++)
  return { element, fill, state: () => [element.currentTime, element.paused, endings] }
}

it.each<[PlaybackMode, FillPlayback['bounds'], time: number, FillPlayback['bounds'] | unknown[]]>([
  ['loop', { startTime: 2, endTime: 6 }, 6.1, [2, false, 0]],
  ['once', { startTime: 2, endTime: 6 }, 6.1, [6.1, true, 1]],
  ['freeze-last', { startTime: 2, endTime: 6 }, 6.1, [6, true, 1]],
  ['bounce', { startTime: 2, endTime: 6 }, 6.1, [2, false, 0]],
])('ends what is played of a clip: %s', (mode, bounds, time, wanted) => {
  const { element, state } = playing(mode, bounds)
  element.at(5)
  expect(state()).toEqual([5, false, 0])
  element.at(time)
  element.at(element.currentTime)
  expect(state()).toEqual(wanted)
  element.paused = false
  element.at(time)
  expect(state()).toEqual(wanted)
})

it('leaves a whole clip to the element, which repeats it without a gap', () => {
  expect(playing('loop', {}).element.loop).toBe(true)
  expect(playing('loop', { startTime: 0, endTime: 10 }).element.loop).toBe(true)
  const { element, state } = playing('once', {})
  element.end()
  expect([element.loop, ...state()]).toEqual([false, 10, true, 1])
})

it.each([
  [{ playbackMode: 'once', fadeIn: 2, playbackRate: 2 }, 4, 1],
  [{ playbackMode: 'once', fadeIn: 2, startTime: 3 }, 3, 0],
  [{ playbackMode: 'once', fadeOut: 2 }, 9, 0.5],
  [{ playbackMode: 'once', fadeOut: 2, endTime: 6 }, 6, 0],
  [{ playbackMode: 'loop', fadeOut: 2 }, 9.9, 1],
  [{ playbackMode: 'once', fadeIn: 2 }, NaN, 1],
] as const)('fades the picture of %j', (video, time, gain) => {
  expect(videoFadeGain(video, time, 10)).toBe(gain)
})

it('fades a repeated clip in only once, though it is kept in step, and shows one that stands on an editor', () => {
  const fades = new VideoFadeRegistry()
  const clock = { currentTime: 0, duration: 4, paused: false }
  const [shown, edited] = [
    { alpha: 0.8, destroyed: false },
    { alpha: 0.8, destroyed: false },
  ]
  const video = { fadeIn: 1 }
  fades.attach(shown, clock, video, false)
  fades.attach(edited, { ...clock, paused: true }, video, true)
  expect([shown.alpha, edited.alpha]).toEqual([0, 0.8])
  const at = (time: number) => {
    clock.currentTime = time
    fades.tick()
    return shown.alpha
  }
  expect([at(0.6), at(0.5), at(1), at(3.9), at(0.5)]).toEqual([expect.closeTo(0.52, 2), 0.4, 0.8, 0.8, 0.8])
  expect(fades.tick()).toBe(false)
  fades.beginAnew(clock)
  expect(at(0.5)).toBe(0.4)
})
