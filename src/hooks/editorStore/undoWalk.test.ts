import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Layer } from '../../layers/layer.ts'
import { getCanvasFormat } from '../../services/projectFolder/model/canvasFormats.ts'
import { forgetAllCollabDocuments } from '../collabDocument/documentRegistry.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { openDocument } from './documentFixture.ts'
import { box, openSlides, slideOf } from './storeFixture.ts'
import { writeLayers, type LayerChange } from './write.ts'

const { getState, setState } = useEditorStore

/** The same numbers on every run. */
function seededRandom(seed: number): (below: number) => number {
  let state = seed
  return (below) => {
    state = (state * 1103515245 + 12345) % 2147483648
    return Math.floor((state / 2147483648) * below)
  }
}

/** One line per variant, its layers in drawing order. */
const linesOf = (slides: { id: string; order: number; variants: Record<string, { layers: Layer[] }> }[]): string =>
  slides
    .toSorted((a, b) => a.order - b.order)
    .flatMap((slide) =>
      Object.entries(slide.variants)
        .toSorted(([a], [b]) => a.localeCompare(b))
        .map(([key, { layers }]) => {
          const shown = layers.map(({ id, x, zIndex, name }) => `${String(zIndex).padStart(5)}/${id}/${x}/${name}`)
          return [slide.id, slide.order, key, ...shown.toSorted()].join(' ')
        }),
    )
    .join('\n')
const content = (): string => {
  getState().saveCurrentLayersToVariant()
  return linesOf(getState().slides)
}
const where = () => {
  const { activeSlideId, activeLanguageCode, activeFormatId } = getState()
  return `${activeSlideId} ${activeLanguageCode} ${activeFormatId}`
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'info').mockImplementation(() => {})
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

function randomChange(random: (below: number) => number, step: number): LayerChange {
  const { layers } = getState()
  const one = layers[random(layers.length)] as Layer | undefined
  const kind = random(5)
  if (!one || kind === 0)
    return { kind: 'insert', layer: box(`new${step}`, { zIndex: step }), index: random(layers.length + 1) }
  if (kind === 1) return { kind: 'remove', ids: [one.id] }
  if (kind === 2) return { kind: 'order', ids: layers.map((layer) => layer.id).toReversed() }
  return { kind: 'patch', id: one.id, patch: { x: step, name: `step ${step}` } }
}

const moves: (() => unknown)[] = [
  () => {
    const { slides, activeSlideId } = getState()
    const at = slides.findIndex((slide) => slide.id === activeSlideId)
    return getState().setActiveSlide(slides[(at + 1) % slides.length]!.id)
  },
  () => getState().setActiveFormatId(getState().activeFormatId === 'hd' ? 'square' : 'hd'),
  () => getState().setActiveLanguageCode(getState().activeLanguageCode === 'en' ? 'de' : 'en'),
]

const places = ['en.hd', 'de.hd', 'en.square', 'de.square']
const canvasSize = { width: 1920, height: 1080 }
const vertical = getCanvasFormat('vertical')!
function changeSlides(random: (below: number) => number): void {
  const { slides, activeSlideId } = getState()
  const one = slides[random(slides.length)]!
  const kind = random(8)
  const variants = Object.fromEntries(places.map((place) => [`${place}.main`, { canvasSize }]))
  if (kind === 0 && slides.length < 6) getState().createSlide({ variants, setActive: random(2) === 0 })
  else if (kind === 1 && slides.length < 6) getState().duplicateSlide(activeSlideId!)
  else if (kind === 2) getState().deleteSlide(one.id)
  else if (kind === 3) getState().addFormat(vertical)
  else if (kind === 4) getState().removeFormat('vertical')
  else if (kind === 5) getState().addLanguageToSlide(one.id, 'fr')
  else if (kind === 6) getState().removeLanguageFromSlide(one.id, 'fr')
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
      const choice = random(10)
      if (choice < 5) {
        if (choice === 0) changeSlides(random)
        else {
          writeLayers(setState, getState, randomChange(random, step))
          getState().pushHistory()
        }
        if (content() === done.at(-1)) continue
        done.push(content())
        undone = []
      } else if (choice < 7 && done.length > 1) {
        undone.push(done.pop()!)
        getState().undo()
        expect(content(), `undo at ${step} in ${where()}`).toBe(done.at(-1))
      } else if (choice === 7 && undone.length) {
        done.push(undone.pop()!)
        getState().redo()
        expect(content(), `redo at ${step} in ${where()}`).toBe(done.at(-1))
      } else moves[random(3)]!()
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
