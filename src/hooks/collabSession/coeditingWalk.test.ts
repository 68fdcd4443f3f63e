import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { OwnPageSocket } from '../../../host/collab/ownPageSocket.ts'
import { createCollabRelay } from '../../../host/collab/relay.ts'
import { testPortsOf } from '../../../host/net/portsFixture.ts'
import { ownOrigin } from '../../../host/shell/addressServer.ts'
import type { Layer } from '../../layers/layer.ts'
import { TroubledBackend } from '../../services/projectFolder/storage/troubledBackend.ts'
import { connectWindows, openWindow, type Window } from './twoWindowsFixture.ts'

const relay = createCollabRelay({ origin: ownOrigin, firstPort: testPortsOf('coeditingWalk') })
connectWindows(relay, OwnPageSocket)

/** The same numbers on every run. */
function seededRandom(seed: number): (below: number) => number {
  let state = seed
  return (below) => {
    state = (state * 1103515245 + 12345) % 2147483648
    return Math.floor((state / 2147483648) * below)
  }
}
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))
let disk: TroubledBackend
let windows: Window[]

beforeAll(async () => {
  windows = [await openWindow(), await openWindow()]
}, 120_000)
beforeEach(async () => {
  for (const name of ['log', 'info', 'warn'] as const) vi.spyOn(console, name).mockImplementation(() => {})
  vi.spyOn(console, 'error')
  disk = new TroubledBackend()
  const [host] = windows as [Window]
  await host.openProject(disk, [host.storedFile('song', { s1: 'one', s2: 'two', s3: 'three' })])
  await host.getState().setActiveFile('song')
})
afterEach(async () => {
  for (const window of windows.toReversed()) window.leaveCollabSession()
  await windows[1]!.inProjectTurn(async () => {})
  for (const window of windows) window.forgetEverything()
  vi.restoreAllMocks()
})
afterAll(() => relay.stop())

const shown = (slides: { id: string; order: number; variants: Record<string, { layers: Layer[] }> }[]): string[] =>
  slides
    .toSorted((a, b) => a.order - b.order)
    .flatMap((slide, place) =>
      Object.entries(slide.variants).map(([key, { layers }]) => {
        const lines = layers.map(
          (layer) =>
            `${layer.zIndex}/${layer.id}/${layer.parentId ?? ''}/${layer.x}/${layer.y}/${JSON.stringify(layer.text?.content ?? '')}`,
        )
        return [slide.id, place, key, ...lines.toSorted()].join(' ')
      }),
    )
function contentOf({ getState }: Window): string[] {
  getState().saveCurrentLayersToVariant()
  return shown(getState().slides)
}

async function act({ getState }: Window, random: (below: number) => number, step: number): Promise<void> {
  const { layers, slides, activeSlideId } = getState()
  const layer = layers[random(layers.length)]
  const slide = slides[random(slides.length)]
  const kind = random(14)
  if (kind === 0 && slide) await getState().setActiveSlide(slide.id)
  else if (kind === 1 && slides.length < 6)
    getState().createSlide({
      variants: { 'en.hd.main': { canvasSize: { width: 1920, height: 1080 } } },
      setActive: true,
    })
  else if (kind === 2 && slides.length > 2 && slide) getState().deleteSlide(slide.id)
  else if (kind === 3 && activeSlideId && slides.length < 6) getState().duplicateSlide(activeSlideId)
  else if (kind === 4 && slide) getState().moveSlideBefore(slide.id, slides.find((one) => one !== slide)?.id)
  else if (kind === 5) getState().undo()
  else if (kind === 6) getState().redo()
  else if (!layer || kind === 7) {
    const { id: _id, ...copy } = { ...(layer ?? slides.flatMap((one) => one.layers)[0]!), name: `new ${step}` }
    getState().addLayer(copy as Layer)
  } else if (kind === 8) getState().deleteLayer(layer.id)
  else if (kind === 9) getState().bringToFront(layer.id)
  else if (kind === 10 && layers.length > 1) getState().groupLayers(layers.slice(0, 2).map(({ id }) => id))
  else {
    getState().updateLayer(layer.id, kind === 11 ? { y: step } : { x: step })
    getState().pushHistory(true)
  }
}

test.each([121, 135, 242])(
  'two editors and the disk end with the same content, whatever both did and however often they lost each other, seed %i',
  async (seed) => {
    const random = seededRandom(seed)
    const [host, guest] = windows as [Window, Window]
    await host.startCollabSession('host')
    await expect.poll(() => relay.status().rooms.some(({ clients }) => clients > 0)).toBe(true)
    await guest.startCollabSession('join')
    await expect.poll(() => guest.getState().slides.length).toBe(3)
    for (const window of windows) window.setFollowEnabled(random(2) === 0)
    for (let step = 0; step < 150; step++) {
      await act(windows[random(2)]!, random, step)
      const event = random(30)
      if (event === 0) await relay.stop()
      else if (event < 4) await relay.start()
      if (random(3) === 0) await pause(random(40))
    }
    await relay.start()
    const same = () => expect(contentOf(guest)).toEqual(contentOf(host))
    await expect
      .poll(() => JSON.stringify(contentOf(guest)) === JSON.stringify(contentOf(host)))
      .toBe(true)
      .catch(same)
    await pause(300)
    same()
    await expect.poll(async () => shown((await host.fileOnDisk(disk, 'song'))!.slides)).toEqual(contentOf(host))
    expect(vi.mocked(console.error).mock.calls).toEqual([])
  },
  120_000,
)
