import type { Container } from 'pixi.js'
import { expect, it } from 'vitest'
import { evaluateLayerMotion, type MotionPose } from '../../motion/ambientMotion.ts'
import { LayerMotionClock } from './LayerMotionClock.ts'

const rest = { dx: 0, dy: 0, scale: 1, rotationDeg: 0, opacity: 1 }
const node = () => ({ destroyed: false, once: () => {} }) as unknown as Container

it.each([
  ['nothing', undefined, 500, rest],
  ['what a later version added', { preset: 'wobble' }, 500, rest],
  ['a parked motion', { preset: 'pulse', speed: 0 }, 500, rest],
  ['a push-in at its end', { preset: 'push-in' }, 90_000, { scale: 1.08 }],
  ['a pulse at its start', { preset: 'pulse' }, 0, { opacity: 1 }],
  ['half a spin after its first cycle', { preset: 'spin', intensity: 0.5 }, 25_000, { rotationDeg: 187.5 }],
  ['a pulse half way', { preset: 'pulse' }, 2000, { opacity: 0.65 }],
])('moves %s as it should', (_name, motion, at, wanted) => {
  expect(evaluateLayerMotion(motion, at)).toMatchObject(wanted)
})

it('never shows an edge of a picture that drifts in its box', () => {
  const bounds = { width: 400, height: 200, slackX: 4, slackY: 0 }
  for (let at = 0; at < 16_000; at += 500) {
    const { dx, dy, scale } = evaluateLayerMotion({ preset: 'drift', seed: 3 }, at, bounds)
    expect(Math.abs(dx)).toBeLessThanOrEqual(((scale - 1) * 400) / 2 + 4 + 1e-6)
    expect(Math.abs(dy)).toBeLessThanOrEqual(((scale - 1) * 200) / 2 + 1e-6)
  }
})

it('keeps time with the show, lets backgrounds run on, and resumes after a pause without a jump', () => {
  const epoch = { now: 100_000 }
  const clock = new LayerMotionClock({ epochNow: () => epoch.now })
  const poses: MotionPose[] = []
  clock.register(node(), { preset: 'spin' }, (pose) => void poses.push(pose))
  expect([clock.tick(0), clock.tick(5), clock.tick(60_000)]).toEqual([true, false, true])
  expect(clock.getElapsedMs()).toBeLessThan(150)
  epoch.now += 7000
  expect(clock.getElapsedMs('background')).toBe(7000)
  clock.setPhaseOrigin(epoch.now - 6000)
  expect([clock.getElapsedMs(), clock.driveTo(NaN), clock.driveTo(12_000)]).toEqual([6000, false, true])
  expect(poses.at(-1)!.rotationDeg).toBe(180)
  clock.setPhaseOrigin(null)
  expect(clock.getElapsedMs()).toBe(12_000)
  clock.register(node(), { preset: 'spin' }, () => false)
  clock.tick(70_000)
  expect(clock.count).toBe(1)
})

it('begins the motions of each slide anew, or at the moment from which all screens count', () => {
  const epoch = { now: 100_000 }
  const clock = new LayerMotionClock({ epochNow: () => epoch.now })
  const poses: MotionPose[] = []
  clock.register(node(), { preset: 'push-in' }, (pose) => void poses.push(pose))
  clock.driveTo(60_000)
  expect(poses.at(-1)!.scale).toBeCloseTo(1.08)
  clock.beginSlide()
  expect(poses.at(-1)!.scale).toBe(1)
  clock.beginSlide(epoch.now - 60_000)
  expect(poses.at(-1)!.scale).toBeCloseTo(1.08)
  clock.beginSlide()
  expect([clock.getElapsedMs(), clock.getPhaseOrigin()]).toEqual([0, null])
})

it('lets everybody see a background’s push-in from its beginning, and runs it on when the next slide has the same', () => {
  const epoch = { now: 100_000 }
  const clock = new LayerMotionClock({ epochNow: () => epoch.now })
  const scaleOf = (mark: string) =>
    clock.register(node(), { preset: 'push-in' }, () => {}, undefined, 'background', [mark]).scale
  epoch.now += 3_600_000
  expect(scaleOf('sea')).toBe(1)
  epoch.now += 60_000
  expect([scaleOf('sea'), scaleOf('hills')]).toEqual([1.08, 1])
  const paintsOf = (at: number) => {
    const before = clock.getRevision()
    epoch.now += 60_000
    clock.tick(at)
    return clock.getRevision() - before
  }
  expect([paintsOf(0), paintsOf(40)]).toEqual([1, 0])
})

it('shows a background’s push-in on a late screen as far on as on the others', () => {
  const clock = new LayerMotionClock({ epochNow: () => 100_000, originAt: () => 90_000 })
  const scaleOf = (mark: string) =>
    clock.register(node(), { preset: 'push-in' }, () => {}, undefined, 'background', [mark]).scale
  clock.noteBackground(['sea'], 40_000)
  expect([scaleOf('sea'), scaleOf('logo')]).toEqual([1.08, 1])
})

it('keeps step with screens that were opened on another day, and moves nothing a second time for it', () => {
  const epoch = { now: 100_000, origin: 0 }
  const open = () => new LayerMotionClock({ epochNow: () => epoch.now, originAt: () => epoch.origin })
  const early = open()
  const poses: MotionPose[] = []
  early.register(node(), { preset: 'push-in' }, (pose) => void poses.push(pose), undefined, 'background')
  epoch.now += 60_000
  early.tick(0)
  epoch.origin = 155_000
  early.tick(40)
  expect(poses.map(({ scale }) => scale)).toEqual([1.08])
  expect([early.getElapsedMs('background'), open().getElapsedMs('background')]).toEqual([5000, 5000])
})
