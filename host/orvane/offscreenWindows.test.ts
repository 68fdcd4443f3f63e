import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { decodeFrame } from '../../bridge/wire.ts'
import { MemoryCard } from '../decklink/memoryCard.ts'
import { attachDecklinkSender } from '../decklink/decklinkOffscreen.ts'
import { MemoryShell } from '../shell/memoryShell.ts'
import type { MemoryWin } from '../shell/memoryWindow.ts'
import { createOffscreenWindows } from './offscreenWindows.ts'
import type { RenderWindowHandle } from './renderWindows.ts'

const capture = { width: 2, height: 2, fps: 60 }

function start() {
  const shell = new MemoryShell()
  shell.hasSharedSurfaces = true
  const { osrOutputAcquire } = createOffscreenWindows(
    { shell, pageAddress: (route) => `http://own/#${route}` },
    () => null,
  )
  onTestFinished(() => shell.end())
  return { shell, osrOutputAcquire, join: (renderKey: string, spec = capture) => osrOutputAcquire({ renderKey })(spec) }
}
function paint({ captured }: MemoryWin, band: number, value: number): void {
  const { width, height } = captured!
  captured!.paint({
    width,
    height,
    band,
    bitmap: new Uint8Array(width * height * 4).fill(value, band * 16, band * 16 + 16),
  })
}
function watch(handle: RenderWindowHandle): string[] {
  const seen: string[] = []
  handle.addSink(({ bitmap, repeat }) => seen.push(`${bitmap()[0]}${repeat ? ' again' : ''}`))
  return seen
}
const settle = () => vi.advanceTimersByTimeAsync(0)

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})

it('repeats a picture at rest exactly as often as the rate asks', async () => {
  const { shell, join } = start()
  const seen = watch(await join('a'))
  paint(shell.windows()[0]!, 0, 7)
  await vi.advanceTimersByTimeAsync(60_001)
  expect([seen[0], seen[1]]).toEqual(['7', '7 again'])
  expect(seen).toHaveLength(3600)
})

it('lets the old window paint until the new one has drawn what runs, and tells both of a slide', async () => {
  const { shell, join } = start()
  const a = await join('a')
  const seen = watch(a)
  const joining = join('b')
  await settle()
  const [old, next] = shell.windows() as [MemoryWin, MemoryWin]
  a.sendSlidePayload!({ slideId: 'one' })
  expect([old, next].map(({ posted }) => posted.map(decodeFrame).length)).toEqual([1, 1])
  paint(next, 1, 9)
  paint(old, 0, 1)
  await settle()
  expect(a.win).toBe(old)
  paint(next, 0, 2)
  const ofB = watch(await joining)
  paint(next, 0, 3)
  paint(next, 1, 4)
  expect([seen, ofB, old.destroyed]).toEqual([['1', '3'], ['4'], true])

  const closed = vi.fn()
  a.onClosed(closed)
  await next.close(true)
  expect([closed.mock.calls.length, a.win]).toEqual([1, null])
})

it('refuses the output that no longer fits into a strip, and keeps the others', async () => {
  const { shell, join } = start()
  const tall = { width: 2, height: 8000, fps: 30 }
  const held = [await join('a', tall), await join('b', tall), await join('b', { ...tall, fps: 29.97 })]
  await expect(join('c', tall)).rejects.toThrow('exceeds the 16384px texture limit')
  expect([held.map(({ created }) => created), shell.windows().length]).toEqual([[true, true, false], 1])
  for (const handle of held) handle.release()
  await settle()
  expect(shell.windows()).toEqual([])
})

it('gives each output a window of its own when mosaics are off', async () => {
  vi.stubEnv('ORVANE_DISABLE_MOSAIC', '1')
  const { shell, join } = start()
  const keys = [await join('a', { ...capture, fps: 60_000 / 1001 }), await join('b'), await join('a')].map(
    ({ key }) => key,
  )
  expect(keys).toEqual(['a', 'b', 'a'].map((name) => `osr:${name}|2x2@60|opaque`))
  expect(shell.windows().map(({ url }) => url)).toEqual([
    expect.stringContaining('fps=59.94005994'),
    expect.stringContaining('#orvane-popout?'),
  ])
})

it('hands a card surfaces while it takes them, paints faster for its ticks, and gives every surface back', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { shell, osrOutputAcquire } = start()
  const card = new MemoryCard()
  const setup = { card, devicePersistentId: 'memory-1', displayMode: '360p25', audio: false }
  const sender = await attachDecklinkSender(osrOutputAcquire({ renderKey: 'a', sharedTexture: true }), setup)
  const captured = shell.windows()[0]!.captured!
  let lent = 0
  const lend = (handle: unknown) => {
    lent++
    captured.paint({
      width: 640,
      height: 360,
      texture: { handle, pixelFormat: 'bgra', firstRow: 0, release: () => lent-- },
    })
  }
  const surface = new Uint8Array(640 * 360 * 4)
  for (let frame = 0; frame < 3; frame++) lend(surface)
  await vi.advanceTimersByTimeAsync(100)
  expect([lent, captured.fps]).toEqual([3, 25])
  lend(surface)
  await vi.advanceTimersByTimeAsync(60)
  expect([lent, captured.fps, sender.genlockOverride()]).toEqual([2, 240, true])
  lend('no surface')
  await vi.advanceTimersByTimeAsync(130)
  expect([sender.transport, captured.fps]).toEqual(['cpu', 25])
  await sender.close()
  expect([lent, card.outputs.size]).toEqual([0, 0])
})
