import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Layer } from '../../layers/layer.ts'
import { getCanvasFormat } from '../../model/canvasFormats.ts'
import { isRecord } from '../../model/equality.ts'
import { forgetAllCollabDocuments } from '../collabDocument/documentRegistry.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { openDocument } from './documentFixture.ts'
import { box, openSlides, slideOf } from './storeFixture.ts'
import { writeLayersQuietly } from './write.ts'

const { getState, setState } = useEditorStore

/** The same numbers on every run. */
function seededRandom(seed: number): (below: number) => number {
  let state = seed
  return (below) => {
    state = (state * 1103515245 + 12345) % 2147483648
    return Math.floor((state / 2147483648) * below)
  }
}

const written = new WeakMap<Layer, string>()
/** The same text for the same layer, in whatever order its keys were set. */
function textOf(layer: Layer): string {
  const sorted = (_key: string, value: unknown) =>
    isRecord(value) ? Object.fromEntries(Object.entries(value).toSorted(([a], [b]) => a.localeCompare(b))) : value
  if (!written.has(layer)) written.set(layer, JSON.stringify(layer, sorted))
  return written.get(layer)!
}

/** One line per layer, in drawing order. */
const linesOf = (slides: { id: string; order: number; variants: Record<string, { layers: Layer[] }> }[]): string =>
  slides
    .toSorted((a, b) => a.order - b.order)
    .flatMap((slide) =>
      Object.entries(slide.variants)
        .toSorted(([a], [b]) => a.localeCompare(b))
        .flatMap(([key, { layers }]) => [
          [slide.id, slide.order, key].join(' '),
          ...layers.map((layer) => `  ${String(layer.zIndex).padStart(5)} ${textOf(layer)}`).toSorted(),
        ]),
    )
    .join('\n')
const content = (): string => {
  getState().saveCurrentLayersToVariant()
  return linesOf(getState().slides)
}
const where = () => {
  const { activeSlideId, activeLanguageCode, activeFormatId, activeSnapshotId_v2 } = getState()
  return [activeSlideId, activeLanguageCode, activeFormatId, activeSnapshotId_v2].join(' ')
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'info').mockImplementation(() => {})
  // What can't be grouped or painted is refused in words.
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error')
  const layers = (from: string) => ['a', 'b', 'c'].map((id, zIndex) => box(from + id, { zIndex }))
  openSlides(['1', '2', '3'].map((id) => slideOf(id, Object.fromEntries(places.map((place) => [place, layers(id)])))))
  setState({
    availableFormats: [getCanvasFormat('hd')!, getCanvasFormat('square')!],
    availableLanguages: ['en', 'de'].map((code) => ({ code, name: code, nativeName: code })),
  })
})
afterEach(() => {
  forgetAllCollabDocuments()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

type Random = (below: number) => number

/** What a person does to the layers of the open slide. Each ends one step, or changes nothing. */
const layerEdits: ((layer: Layer, random: Random, step: number) => unknown)[] = [
  () => getState().addLayer(box('', { name: 'added', x: 10 })),
  (layer, _random, step) => {
    getState().updateLayer(layer.id, { x: step, name: `step ${step}`, width: 50 + step })
    getState().pushHistory()
  },
  (layer) => getState().deleteLayer(layer.id),
  ({ id }, random) =>
    getState().reorderLayers(
      getState().layers.findIndex((layer) => layer.id === id),
      random(4),
    ),
  (layer, random) => getState()[random(2) ? 'bringForward' : 'sendToBack'](layer.id),
  (layer, random) => {
    const others = getState().layers.filter((other) => other.parentId === layer.parentId && other !== layer)
    if (!others.length) return
    const ids = [layer.id, others[random(others.length)]!.id]
    getState()[random(2) ? 'groupLayers' : 'wrapLayersInFrame'](ids)
  },
  (layer) => layer.type === 'group' && getState().ungroupLayers(layer.id),
  (layer, random) => {
    const holders = getState().layers.filter(({ type }) => type === 'group' || type === 'frame')
    getState().moveLayerToGroup(layer.id, holders[random(holders.length + 1)]?.id ?? null)
  },
  (layer) => getState().duplicateLayers([layer.id]),
  (layer) => getState().cutLayers([layer.id]),
  () => getState().pasteLayers(),
  (layer, random) => {
    const maskId = layer.masks?.at(-1)?.id
    const point = { x: random(50), y: 5, pressure: 1 }
    if (!maskId) getState().addBrushMaskV2(layer.id)
    else if (random(2)) getState().deleteMaskV2(layer.id, maskId)
    else
      getState().commitMaskStroke(layer.id, maskId, {
        points: [point, { ...point, x: 60 }],
        size: 9,
        hardness: 1,
      } as never)
  },
  (layer, random) => {
    const { layers } = getState()
    const source = layers[random(layers.length)]!
    if (source !== layer) getState().addShapeMaskV2(layer.id, source.id)
  },
  (layer) => layer.type === 'shape' && getState().convertToMaskingGroupV2(layer.id),
]
function editLayers(random: Random, step: number): void {
  const { layers } = getState()
  const edit = layers.length < 12 ? random(layerEdits.length) : 2
  // Copied on one slide and pasted on another.
  if (random(4) === 0) getState().copyLayers(layers.slice(0, 2).map((layer) => layer.id))
  layerEdits[layers.length ? edit : 0]!(layers[random(layers.length)]!, random, step)
}

const moves: (() => unknown)[] = [
  () => {
    const { slides, activeSlideId } = getState()
    const at = slides.findIndex((slide) => slide.id === activeSlideId)
    return getState().setActiveSlide(slides[(at + 1) % slides.length]!.id)
  },
  () => getState().setActiveFormatId(getState().activeFormatId === 'hd' ? 'square' : 'hd'),
  () => getState().setActiveLanguageCode(getState().activeLanguageCode === 'en' ? 'de' : 'en'),
  () => {
    const open = getState().activeSnapshotId_v2
    const other = getState()
      .getAvailableSnapshots()
      .find(({ id }) => id !== open)
    getState().setActiveSnapshotId_v2(other?.id ?? 'main')
  },
]

const places = ['en.hd', 'de.hd', 'en.square', 'de.square']
const canvasSize = { width: 1920, height: 1080 }
const vertical = getCanvasFormat('vertical')!
function changeSlides(random: (below: number) => number): void {
  const { slides, activeSlideId } = getState()
  const one = slides[random(slides.length)]!
  const kind = random(10)
  const variants = Object.fromEntries(places.map((place) => [`${place}.main`, { canvasSize }]))
  if (kind === 0 && slides.length < 6) getState().createSlide({ variants, setActive: random(2) === 0 })
  else if (kind === 1 && slides.length < 6) getState().duplicateSlide(activeSlideId!)
  else if (kind === 2) getState().deleteSlide(one.id)
  else if (kind === 3) getState().addFormat(vertical)
  else if (kind === 4) getState().removeFormat('vertical')
  else if (kind === 5) getState().addLanguageToSlide(one.id, 'fr')
  else if (kind === 6) getState().removeLanguageFromSlide(one.id, 'fr')
  else if (kind === 7) getState().createSnapshotInVariant(`take ${random(3)}`)
  else if (kind === 8) getState().deleteSnapshotFromVariant(getState().getAvailableSnapshots().at(-1)!.id)
  else getState().moveSlideBefore(one.id, slides.find((slide) => slide !== one)?.id)
}

const runs = [false, true].flatMap((isLive) => [1, 2, 3].map((seed): [boolean, number] => [isLive, seed]))

it.each(runs)(
  'comes back to the first state after a walk of 2000 steps, live collaboration %s, seed %i',
  (isLive, seed) => {
    const document = openDocument({ isLive })
    const random = seededRandom(seed)
    const first = content()
    // What the slides held after each step that can be undone; the oracle of every undo and redo.
    const done = [first]
    let undone: string[] = []
    for (let step = 0; step < 2000; step++) {
      vi.advanceTimersByTime(1000)
      expect([getState().canUndo(), getState().canRedo()], `menu at ${step}`).toEqual([
        done.length > 1,
        undone.length > 0,
      ])
      const choice = random(10)
      if (choice < 5) {
        if (choice === 0) changeSlides(random)
        else editLayers(random, step)
        if (content() === done.at(-1)) continue
        done.push(content())
        undone = []
        if (choice > 0 && random(8) === 0) {
          // As a text box does when its font arrives.
          const refitted = getState().layers.map((layer) => ({ ...layer, height: layer.height + 1 }))
          writeLayersQuietly(setState, getState, refitted)
          done[done.length - 1] = content()
        }
        // A drag that undo ends in its middle.
        if (random(8) > 0 || !getState().layers.length) continue
        getState().updateLayer(getState().layers[0]!.id, { x: -step })
        undone = [content()]
        getState().undo()
        expect(content(), `undo of an open edit at ${step} in ${where()}`).toBe(done.at(-1))
      } else if (choice < 7 && done.length > 1) {
        undone.push(done.pop()!)
        getState().undo()
        expect(content(), `undo at ${step} in ${where()}`).toBe(done.at(-1))
      } else if (choice === 7 && undone.length) {
        done.push(undone.pop()!)
        getState().redo()
        expect(content(), `redo at ${step} in ${where()}`).toBe(done.at(-1))
      } else moves[random(moves.length)]!()
    }
    while (done.length > 1) {
      done.pop()
      getState().undo()
      expect(content(), `undo with ${done.length} states left`).toBe(done.at(-1))
    }
    expect(content()).toBe(first)
    getState().undo()
    expect(content()).toBe(first)
    expect(linesOf(document.serialize().slides)).toBe(first)
    expect(console.error).not.toHaveBeenCalled()
  },
)
