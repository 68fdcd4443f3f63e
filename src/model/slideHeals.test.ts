import { expect, it, vi } from 'vitest'
import type { Layer } from '../layers/layer.ts'
import { projectorVersion } from './contentRules.ts'
import { healProjectionStamps, repairContentSourceBlocks, repairTextFlowMirror } from './contentSourceHeals.ts'
import { sliceContentHash, streamHashOf } from './contentFingerprints.ts'
import { sha256Hex } from './digest.ts'
import { remapLayerIds } from './layerIds.ts'
import type { ContentSource, HeskFile, HeskSlide, StoreSlide } from './records.ts'
import { heskSlideToStoreSlide, loadFileSlides, toStoredSlides } from './slideConversion.ts'
import { healManifestSlides, healSlideCorruption, pickPrimaryVariant } from './slideHeals.ts'

const warnings = vi.spyOn(console, 'warn').mockImplementation(() => {})
vi.spyOn(console, 'info').mockImplementation(() => {})

const layer = (id: string, more: object = {}) => ({ id, type: 'text', name: id, ...more }) as unknown as Layer
const stored = (layers: Layer[], more: object = {}) =>
  ({
    id: 's',
    name: 'S',
    order: 0,
    primaryLanguage: 'en',
    primaryFormatId: 'hd',
    variants: { 'en.hd.main': { canvasSize: { width: 1, height: 1 }, layers } },
    ...more,
  }) as unknown as HeskSlide
const load = (slide: HeskSlide) =>
  loadFileSlides({ slides: [structuredClone(slide)] } as unknown as HeskFile, 'f').slides
const working = (layers: Layer[], more?: object) => heskSlideToStoreSlide(stored(layers, more), 'f', 'design')

it('removes repeated layers and renumbers copies together with what refers to them', () => {
  const group = layer('g', { type: 'group' })
  const child = layer('c', { parentId: 'g' })
  const layers = [group, child, { ...group, x: 9 }, { ...child, x: 9 }, structuredClone(child)]
  const [slide] = load(stored(layers))
  expect(slide!.layers.map(({ id, parentId }) => [id, parentId])).toEqual([
    ['g', undefined],
    ['c', 'g'],
    ['g-2', undefined],
    ['c-2', 'g-2'],
  ])
  const written = toStoredSlides([slide!])
  expect(toStoredSlides(load(written[0]!))).toEqual(written)
})

it('cleans text flows, and answers the very slides when there is nothing to heal', () => {
  const flows = [
    { role: 'body', members: ['a', 'a', 'b'] },
    { role: 'body', members: [] },
  ]
  const { slides, healedCount } = healSlideCorruption([working([], { textFlows: flows })])
  expect([slides[0]!.textFlows, healedCount]).toEqual([[{ role: 'body', members: ['a', 'b'] }], 1])
  expect(warnings.mock.lastCall![0]).toContain('0 duplicate layer(s), 1 duplicate textFlow role(s), 1 duplicate')
  expect(healSlideCorruption(slides).slides).toBe(slides)
  const payload = { slides: ['text', stored([layer('a'), layer('a')])] }
  const healed = healManifestSlides(payload)
  expect(healed.slides[0]).toBe('text')
  expect((healed.slides[1] as HeskSlide).variants['en.hd.main']!.layers).toHaveLength(1)
  expect(healManifestSlides(healed)).toBe(healed)
})

it('prefers the language to the format for a primary variant', () => {
  const variants = (...keys: string[]) =>
    working([], { variants: Object.fromEntries(keys.map((key) => [key, { layers: [] }])) }).variants
  expect(pickPrimaryVariant(variants('es.hd.main', 'en.square.main')).primaryFormatId).toBe('square')
  expect(pickPrimaryVariant(variants('es.hd.main')).primaryLanguage).toBe('es')
})

it('rewrites every reference between layers', () => {
  const [copy] = remapLayerIds(
    [
      layer('a', {
        parentId: 'other',
        isMaskSourceFor: ['b', 'x'],
        masks: [{ shapeSource: { layerId: 'b' } }],
        group: { trivia: { correctOptionId: 'b', correctOptionIds: ['b', 'x'] } },
        triggers: [{ actions: [{ layerId: 'b' }] }],
      }),
    ],
    new Map([
      ['a', 'A'],
      ['b', 'B'],
    ]),
  )
  expect(copy).toEqual(
    layer('A', {
      name: 'a',
      parentId: 'other',
      isMaskSourceFor: ['B', 'x'],
      masks: [{ shapeSource: { layerId: 'B' } }],
      group: { trivia: { correctOptionId: 'B', correctOptionIds: ['B', 'x'] } },
      triggers: [{ actions: [{ layerId: 'B' }] }],
    }),
  )
})

it('digests as everybody does', () => {
  expect(sha256Hex(new TextEncoder().encode('abc'))).toBe(
    'ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad',
  )
})

const source = (more: object = {}): ContentSource => ({ streamId: 's', slice: { from: 'b', to: 'b' }, ...more })
const block = (id: string, text: string, fieldKey?: string) => ({
  id,
  kind: 'line',
  text,
  ...(fieldKey && { fieldKey }),
})

it('brings the blocks of a source in line with its fields', () => {
  const fields = { title: 'old', titleText: 'Grace', author: 'A', year: '1' }
  const blocks = [block('2', 'A', 'author'), block('free', 'x'), block('1', 'old', 'title'), block('3', 'A', 'author')]
  const { source: repaired, repairedKeys } = repairContentSourceBlocks(source({ fields, blocks }))
  expect(repairedKeys).toEqual(['title', 'year'])
  expect(repaired.blocks!.map(({ text }) => text)).toEqual(['Grace', 'x', 'A', '1', 'A'])
  expect(repairContentSourceBlocks(repaired).source).toBe(repaired)
})

it('lets the newer of two copies of a text flow win', () => {
  const flow = (members: string[], touchedAt: number) => ({ role: 'body', members, touchedAt })
  const repair = (entryAt: number, boxAt: number) => {
    const contentSource = source({ flow: { boxes: [flow(['b'], boxAt)] } })
    const slide = { layers: [layer('a', { role: 'body' })], textFlows: [flow(['a'], entryAt)], contentSource }
    const { slide: repaired } = repairTextFlowMirror(slide)
    expect(repairTextFlowMirror(repaired).slide).toBe(repaired)
    return [repaired.textFlows[0]!.members, repaired.contentSource.flow!.boxes![0]!.members].flat().join('')
  }
  expect([repair(2, 1), repair(1, 1), repair(1, 2)]).toEqual(['aa', 'aa', 'bb'])
})

it('marks variants whose words have changed, and those whose stream disagrees', () => {
  const projected = (words: string, more: object = {}): StoreSlide => {
    const contentSource = source({ blocks: [block('b', words)] })
    const contentHash = sliceContentHash(contentSource, streamHashOf(contentSource))
    const projection = { origin: 'projected', contentHash, projectorVersion, ...more }
    const slide = working([], { contentSource })
    slide.variants['en.hd.main']!.projection = projection as never
    return slide
  }
  const verdicts = (...slides: StoreSlide[]) =>
    healProjectionStamps(slides).staleVariantKeys.map(({ reason }) => reason)
  const fresh = [projected('a'), projected('a')]
  expect(healProjectionStamps(fresh)).toEqual({ slides: fresh, staleVariantKeys: [], streamHashCount: 1 })
  expect(healProjectionStamps(fresh).slides).toBe(fresh)
  expect(verdicts(projected('a', { contentHash: 'other' }))).toEqual(['content-changed'])
  expect(verdicts(projected('a', { contentHash: '' }))).toEqual(['meta-missing'])
  expect(verdicts(projected('a', { projectorVersion: 0 }))).toEqual(['projector-newer'])
  const { slides } = healProjectionStamps([projected('a'), projected('b')])
  expect(slides.map((slide) => slide.variants['en.hd.main']!.projection!.origin)).toEqual(['projected', 'detached'])
  const eroded = working([layer('a', { spineOrigin: { role: 'song', contentHash: 'h' } })])
  const once = healProjectionStamps([eroded])
  expect(once.staleVariantKeys).toMatchObject([{ reason: 'spine-eroded', erodedRole: 'song', erodedContentHash: 'h' }])
  expect(healProjectionStamps(once.slides).slides).toBe(once.slides)
})
