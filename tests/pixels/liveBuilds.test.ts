import { expect, it, vi } from 'vitest'
import { createTextLayer } from '../../src/layers/factories.ts'
import type { Layer } from '../../src/layers/layer.ts'
import type { SlideRenderState } from '../../src/layers/renderState.ts'
import { cutTransition } from '../../src/motion/resolved.ts'
import { resolveTextBuild } from '../../src/motion/resolveTextBuild.ts'
import { frame, startOutput } from './output.ts'

function words(id: string, y: number, content = 'MMMM', text: object = {}): Layer {
  const layer = createTextLayer(20, y, content)
  return { ...layer, id, width: 280, height: 160, text: { ...layer.text!, fontSize: 48, ...text } }
}
const slow = (params = {}) =>
  resolveTextBuild({ globalDefault: { type: 'rise-word', durationMs: 900, params: { easing: 'linear', ...params } } })
const leaving = { 'out.c.alpha.from': 0, 'out.durationMs': 900 }
const slide = (slideKey: string, more: Partial<SlideRenderState> = {}): SlideRenderState => ({
  layers: [],
  backgroundColor: '#000000',
  backgroundEnabled: true,
  backgroundUrl: null,
  width: 320,
  height: 360,
  slideKey,
  motion: cutTransition,
  backgroundMotion: cutTransition,
  ...more,
})

/** An output, and for each frame that it paints the brightest spot of some rows. */
async function startFilm(first: SlideRenderState, rows: [top: number, height: number][]) {
  const pen = new OffscreenCanvas(320, 360).getContext('2d', { willReadFrequently: true })!
  const output = await startOutput(first)
  const look = () => {
    pen.clearRect(0, 0, 320, 360)
    pen.drawImage(output.element.querySelector('canvas')!, 0, 0)
    return rows.map(([top, height]) =>
      pen
        .getImageData(0, top, 320, height)
        .data.reduce((most, value, at) => (at % 4 ? most : Math.max(most, value)), 0),
    )
  }
  const rested = () => vi.waitFor(() => expect(output.renderer.isMoving()).toBe(false), 20_000)
  async function play(state: SlideRenderState, isOver: (seen: number[]) => boolean) {
    const film: number[][] = []
    output.states.set(state)
    do {
      await frame()
      film.push(look())
    } while (!isOver(film.at(-1)!))
    await rested()
    return film
  }
  await rested()
  return { play, look }
}
const isBetween = (light: number | undefined) => light! > 10 && light! < 245
const rises = (film: number[][], row: number) => film.every((seen, at) => !at || seen[row]! >= film[at - 1]![row]! - 12)

it('builds words in without showing them first, and of a step only the new line', async () => {
  const { play, look } = await startFilm(slide('empty'), [
    [0, 72],
    [85, 80],
  ])
  const lines = slide('lines', { layers: [words('list', 20, 'MMMM\nMMMM', { revealBy: 'line' })], textBuild: slow() })
  const first = await play({ ...lines, buildStep: 1 }, ([line]) => line === 255)
  expect([rises(first, 0), first.some(([line]) => isBetween(line)), look()]).toEqual([true, true, [255, 0]])
  const second = await play({ ...lines, buildStep: 2 }, ([, line]) => line === 255)
  expect([rises(second, 1), second.some(([, line]) => isBetween(line))]).toEqual([true, true])
  expect(Math.min(...second.map(([line]) => line!))).toBeGreaterThan(245)
  const back = await play({ ...lines, buildStep: 1 }, ([, line]) => line === 0)
  expect(back.filter((seen) => seen.some(isBetween))).toEqual([])
})

it('lets old words leave above the next slide when its change overlaps', async () => {
  const old = slide('old', { layers: [words('old', 20)], textBuild: slow(leaving) })
  const { play, look } = await startFilm(old, [
    [0, 150],
    [180, 180],
  ])
  const motion = { preset: 'dissolve', durationMs: 50, params: { overlapMs: 0 } }
  const film = await play(slide('new', { layers: [words('new', 200)], motion }), ([gone]) => gone === 0)
  expect(film.some(([going, come]) => isBetween(going) && come === 255)).toBe(true)
  expect(look()).toEqual([0, 255])
})

it('builds only the overlay that is new, and brings one back that had left', async () => {
  const [name, verse] = [words('name', 20), words('verse', 200)]
  const base = slide('base', { overlayLayers: [name], overlayTextBuild: slow(leaving) })
  const { play, look } = await startFilm(base, [
    [0, 150],
    [180, 180],
  ])
  await play(base, ([first]) => first === 255)
  const both = { ...base, overlayLayers: [name, verse] }
  const film = await play(both, ([, second]) => second === 255)
  expect([film.every(([first]) => first! > 245), film.some(([, second]) => isBetween(second))]).toEqual([true, true])
  const entries = [{ slideId: 'name', layerIds: ['name'], startAtHostMs: Date.now() }]
  await play({ ...both, overlayLeave: { entries } }, ([first]) => first === 0)
  await play({ ...both }, ([first]) => first === 255)
  expect(look()).toEqual([255, 255])
})
