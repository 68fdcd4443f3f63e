import { expect, it, vi } from 'vitest'
import * as Y from 'yjs'
import type { Layer } from '../../layers/layer.ts'
import type { HeskFile, HeskSlide } from '../../model/records.ts'
import { MemoryStorageBackend } from '../projectFolder/storage/memoryStorageBackend.ts'
import { CollabDocument } from './CollabDocument.ts'
import { documentMapOf, editionOf, hydrateManifest } from './manifest.ts'
import { repairOrigin, storeSyncOrigin } from './origins.ts'
import { createCollabProjection } from './projection.ts'
import type { ReplicatedMap } from './replicatedValues.ts'
import {
  captureCollabState,
  captureStateAhead,
  collabSidecarPath,
  loadCollabDocumentFromSidecar,
  moveCollabSidecar,
  writeCollabSidecar,
} from './sidecar.ts'
import { encodeInParts } from './stateParts.ts'
import { CollabUndoManager } from './undoManager.ts'

const layer = (id: string, more: object = {}) =>
  ({ id, type: 'text', x: 0, y: 0, width: 1, height: 1, zIndex: 0, ...more }) as unknown as Layer
const slide = (id: string, layers: Layer[] = []): HeskSlide => ({
  id,
  name: id,
  order: 0,
  primaryLanguage: 'en',
  primaryFormatId: 'hd',
  variants: { 'en.hd.main': { canvasSize: { width: 1, height: 1 }, layers } },
})
const file = (...slides: HeskSlide[]) => ({ heskVersion: 1, id: 'f', name: 'F', slides }) as unknown as HeskFile
const at = { slideId: 's', variantKey: 'en.hd.main' }
const open = (...layers: Layer[]) => CollabDocument.fromManifest(file(slide('s', layers)))
const ids = (cdoc: CollabDocument) => cdoc.getLayers(at).map(({ id }) => id)

/** Another editor's copy; `sync` exchanges what both have changed since. */
function join(first: CollabDocument) {
  const second = CollabDocument.fromDoc(new Y.Doc())
  const sync = () => {
    const [a, b] = [first.doc, second.doc]
    const [forA, forB] = [
      Y.encodeStateAsUpdate(b, Y.encodeStateVector(a)),
      Y.encodeStateAsUpdate(a, Y.encodeStateVector(b)),
    ]
    Y.applyUpdate(a, forA, 'peer')
    Y.applyUpdate(b, forB, 'peer')
  }
  sync()
  return { second, sync }
}
const warnings = vi.spyOn(console, 'warn').mockImplementation(() => {})
// Before Yjs is loaded: it takes the clock then.
vi.hoisted(() => vi.useFakeTimers())

it('gives back exactly the file that it was made from', () => {
  const variants = { 'fr.hd.main': slide('').variants['en.hd.main']!, 'en.hd.main': slide('').variants['en.hd.main']! }
  const stored = { ...file({ ...slide('s'), variants }), availableFormats: [], laterField: { deep: [null, [1]] } }
  expect(JSON.stringify(CollabDocument.fromManifest(stored).serialize().slides)).toBe(JSON.stringify(stored.slides))
  expect(CollabDocument.fromManifest(stored).serialize()).toEqual(stored)
  expect(() => hydrateManifest([])).toThrow('hydrateManifest: expected a JSON object at the document root')
})

it('edits layers', () => {
  const cdoc = open(...['a', 'b', 'c', 'd', 'e', 'f'].map((id) => layer(id)))
  cdoc.insertLayer(at, layer('f'), 2)
  expect(ids(cdoc).join('')).toBe('abfcde')
  cdoc.insertLayer(at, layer('first'), -3)
  cdoc.insertLayer(at, layer('last'), 99)
  expect([ids(cdoc)[0], ids(cdoc).at(-1)]).toEqual(['first', 'last'])
  cdoc.removeLayers(at, ['first', 'last', 'f', 'd', 'e'])
  cdoc.reorderLayers(at, ['c', 'a', 'c', 'zz'])
  expect(cdoc.getLayers(at).map(({ id, zIndex }) => id + zIndex)).toEqual(['a1', 'b2', 'c0'])
  cdoc.updateLayerProps(at, 'a', { zIndex: undefined, name: 'A' })
  expect(cdoc.getLayers(at)[0]).toMatchObject({ name: 'A' })
  expect(cdoc.getLayers(at)[0]).not.toHaveProperty('zIndex')
  cdoc.setVariantLayers(at, [layer('c'), layer('new'), layer('a')])
  expect(cdoc.getLayers(at)).toEqual([layer('c'), layer('new'), layer('a')])
  cdoc.setVariantLayers(at, [layer('x'), layer('x')])
  expect(ids(cdoc)).toEqual(['x', 'x'])
})

it.each<[string, (cdoc: CollabDocument) => void]>([
  ['unknown slideId "no"', (cdoc) => cdoc.removeVariant('no', 'x')],
  ['unknown variantKey "x" on slide "s"', (cdoc) => cdoc.getLayers({ slideId: 's', variantKey: 'x' })],
  ['unknown layerId "no" in variant "en.hd.main" on slide "s"', (cdoc) => cdoc.updateLayerProps(at, 'no', {})],
  ['duplicate slide id "s"', (cdoc) => cdoc.insertSlide(slide('s'))],
  ['carrying a "layers" key', (cdoc) => cdoc.insertSlide({ ...slide('n'), layers: undefined } as HeskSlide)],
  [
    'duplicate variantKey "en.hd.main"',
    (cdoc) => cdoc.addVariant('s', 'en.hd.main', slide('').variants['en.hd.main']!),
  ],
  ['updateSlideMeta cannot set "variants"', (cdoc) => cdoc.updateSlideMeta('s', { variants: {} } as object)],
  [
    'updateVariantMeta cannot set "layers"',
    (cdoc) => cdoc.updateVariantMeta('s', at.variantKey, { layers: [] } as object),
  ],
  ['updateDocumentMeta cannot set "slides"', (cdoc) => cdoc.updateDocumentMeta({ slides: [] } as object)],
])('refuses before it writes: %s', (message, edit) => {
  const cdoc = open()
  const before = cdoc.serialize()
  expect(() => edit(cdoc)).toThrow(message)
  expect(cdoc.serialize()).toEqual(before)
})

it('lets two editors change one presentation at once, each with an undo of their own', () => {
  const text = { content: 'Grace', fontSize: 20, fills: [{ id: 'f1', color: 'red' }] }
  const first = open(layer('a', { text }), layer('b'))
  const { second, sync } = join(first)
  const [undoFirst, undoSecond] = [first, second].map((cdoc) => CollabUndoManager.create(cdoc.doc)!) as [
    CollabUndoManager,
    CollabUndoManager,
  ]
  first.updateLayerProps(at, 'a', { text: { ...text, content: 'Amazing' } as never })
  second.updateLayerProps(at, 'a', { text: { ...text, fontSize: 30, fills: [{ id: 'f1', color: 'blue' }] } as never })
  first.setVariantLayers(at, [first.getLayers(at)[0]!, layer('b', { x: 5 }), layer('first')])
  second.setVariantLayers(at, [second.getLayers(at)[0]!, layer('b', { y: 7 }), layer('second')])
  second.insertSlide(slide('t'))
  sync()
  expect(second.serialize()).toEqual(first.serialize())
  const both = { content: 'Amazing', fontSize: 30, fills: [{ id: 'f1', color: 'blue' }] }
  expect(first.getLayers(at)[0]!.text).toEqual(both)
  expect(first.getLayers(at)[1]).toMatchObject({ x: 5, y: 7 })
  expect(ids(first).toSorted()).toEqual(['a', 'b', 'first', 'second'])

  expect(undoFirst.undo()).toBe(true)
  sync()
  expect(second.getLayers(at)[0]!.text).toEqual({ ...both, content: 'Grace' })
  expect(ids(second)).toEqual(['a', 'b', 'second'])
  expect([undoFirst.undo(), undoSecond.canUndo(), undoFirst.redo()]).toEqual([false, true, true])
  sync()
  expect(second.serialize()).toEqual(first.serialize())
  expect(second.getLayers(at)[0]!.text).toEqual(both)
})

it('joins changes into steps, and leaves out what the user did not do', () => {
  const cdoc = open(layer('a'))
  const undo = CollabUndoManager.create(cdoc.doc)!
  const move = (x: number) => {
    cdoc.updateLayerProps(at, 'a', { x })
    vi.advanceTimersByTime(2000)
  }
  ;[1, 2, 3].forEach(move)
  expect(undo.undoDepth).toBe(3)
  undo.holdStep(true)
  ;[4, 5, 6].forEach(move)
  undo.holdStep(false)
  expect(undo.undoDepth).toBe(4)
  cdoc.updateLayerProps(at, 'a', { y: 9 }, storeSyncOrigin)
  cdoc.updateLayerProps(at, 'a', { width: 9 }, repairOrigin)
  undo.undo()
  expect(cdoc.getLayers(at)[0]).toMatchObject({ x: 3, y: 9, width: 9 })
})

it('brings a deleted field back after another value of it was undone and forgotten', () => {
  const cdoc = open(layer('a', { parentId: 'first' }))
  const undo = CollabUndoManager.create(cdoc.doc)!
  const setParent = (parentId?: string) => {
    cdoc.updateLayerProps(at, 'a', { parentId })
    undo.markBoundary()
  }
  setParent(undefined)
  setParent('second')
  undo.undo()
  cdoc.updateLayerProps(at, 'a', { x: 1 })
  undo.undo()
  undo.undo()
  expect(cdoc.getLayers(at)[0]!.parentId).toBe('first')
})

it('projects only what touches the active layers, once for each change', () => {
  const cdoc = open(layer('a'))
  const { second, sync } = join(cdoc)
  const applied: Layer[][] = []
  const onError = vi.fn<(error: unknown) => void>()
  let work = () => {}
  const projection = createCollabProjection({
    doc: cdoc.doc,
    getActiveKey: () => at,
    applyLayers: (layers) => {
      applied.push(layers)
      work()
    },
    onError,
  })
  second.insertSlide(slide('t', [layer('x')]), 0)
  second.updateLayerProps({ ...at, slideId: 't' }, 'x', { x: 1 })
  second.updateSlideMeta('s', { name: 'new' })
  sync()
  expect(applied).toHaveLength(0)
  second.transact(() => {
    second.updateLayerProps(at, 'a', { x: 1 })
    second.updateLayerProps(at, 'a', { text: { content: 'x' } as never })
  })
  sync()
  expect(applied).toEqual([[layer('a', { x: 1, text: { content: 'x' } })]])
  cdoc.removeVariant('s', at.variantKey)
  expect(applied.at(-1)).toEqual([])
  cdoc.addVariant('s', at.variantKey, slide('').variants['en.hd.main']!)
  expect(applied).toHaveLength(3)

  work = () => {
    throw new Error('screen')
  }
  cdoc.insertLayer(at, layer('n'))
  work = () => cdoc.updateLayerProps(at, 'n', { x: 8 })
  projection.rebind()
  expect(onError.mock.calls.map(([error]) => (error as Error).message)).toEqual([
    'screen',
    expect.stringContaining('doc change observed while an apply was already running'),
  ])
  work = () => {}
  const count = applied.length
  projection.destroy()
  projection.destroy()
  projection.rebind()
  cdoc.insertLayer(at, layer('m'))
  expect(applied).toHaveLength(count)
})

it('repairs what an undo or a peer left unusable', () => {
  const cdoc = CollabDocument.fromManifest(
    file(slide('s', [{ type: 'text' }, { id: 'a', type: 'text', x: 1 }] as never)),
  )
  expect(cdoc.repairVariantLayers(at)).toEqual({
    droppedLayerIds: ['<index 0>'],
    refilledGeometry: ['y', 'width', 'height'].map((key) => ({ layerId: 'a', key })),
  })
  cdoc.updateLayerProps(at, 'a', { x: NaN, opacity: Infinity })
  expect(cdoc.getLayers(at)[0]).toEqual({ id: 'a', type: 'text', x: 1, y: 0, width: 0, height: 0 })
  expect(warnings).toHaveBeenCalled()
  const slides = documentMapOf(cdoc.doc).get('slides') as Y.Array<ReplicatedMap>
  const variant = (slides.get(0).get('variants') as ReplicatedMap).get(at.variantKey) as ReplicatedMap
  const raw = (variant.get('layers') as Y.Array<ReplicatedMap>).get(0)
  raw.set('opacity', NaN)
  raw.set('x', NaN)
  expect(() => cdoc.serialize()).toThrow('serializeManifest: encountered a non-JSON-safe number (NaN)')
  expect(cdoc.repairNumbers()).toBe(2)
  expect(cdoc.getLayers(at)[0]).toEqual({ id: 'a', type: 'text', x: 0, y: 0, width: 0, height: 0 })
})

it('takes the stored document of a file whose slides were moved', async () => {
  const backend = new MemoryStorageBackend()
  const cdoc = CollabDocument.fromManifest(file(slide('s'), slide('t')))
  cdoc.reorderSlides(['t', 's'])
  await writeCollabSidecar(backend, 'a.hesk', captureCollabState(cdoc))
  const saved = { ...cdoc.serialize(), slides: cdoc.serialize().slides.toReversed() }
  const loaded = await loadCollabDocumentFromSidecar(backend, 'a.hesk', saved)
  expect(editionOf(loaded.doc)).toBe(editionOf(cdoc.doc))
})

it('takes the stored document only while it says what the file says', async () => {
  const backend = new MemoryStorageBackend()
  const path = 'files/Easter.hesk'
  const image = (src: string) => file(slide('s', [layer('a', { image: { src, assetHash: 'h' } })]))
  const cdoc = CollabDocument.fromManifest(image('blob:gone'))
  await writeCollabSidecar(backend, 'files/Sunday.hesk', captureCollabState(cdoc))
  await moveCollabSidecar(backend, 'files/Sunday.hesk', path)
  expect(backend.getAllPaths()).toEqual([collabSidecarPath(path)])
  const saved = { ...image('../assets/h.png'), updatedAt: 'later', themeId: 't' }
  const loaded = await loadCollabDocumentFromSidecar(backend, path, saved)
  expect(loaded.serialize()).toEqual(saved)
  expect(Y.encodeStateVector(loaded.doc).length).toBeGreaterThan(Y.encodeStateVector(cdoc.doc).length)

  const edited = file(slide('s', [layer('b')]))
  expect((await loadCollabDocumentFromSidecar(backend, path, edited)).serialize()).toEqual(edited)
  expect(await backend.fileExists(collabSidecarPath(path))).toBe(false)
  await backend.writeFile(collabSidecarPath(path), new Uint8Array([1, 2, 3]))
  expect((await loadCollabDocumentFromSidecar(backend, path, edited)).serialize()).toEqual(edited)
  expect(await backend.fileExists(collabSidecarPath(path))).toBe(false)
})

it('captures its state in parts that can be read one after the other, while it is edited', () => {
  const first = open(...Array.from({ length: 200 }, (_, index) => layer(`l${index}`)))
  const { second, sync } = join(first)
  const edit = (round: number) => {
    for (const [cdoc, name] of [
      [first, 'a'],
      [second, 'b'],
    ] as const) {
      cdoc.insertLayer(at, layer(`${name}${round}`), 3)
      cdoc.updateLayerProps(at, 'l9', { name: `${name}${round}` })
      cdoc.removeLayers(at, [`l${10 + round}`, `l${150 - round}`, `b${round - 1}`])
      sync()
    }
  }
  for (let round = 0; round < 5; round++) edit(round)
  const copy = CollabDocument.fromDoc(new Y.Doc())
  const parts = encodeInParts(first.doc)
  let count = 0
  let step = parts.next()
  for (; !step.done; step = parts.next()) {
    Y.applyUpdate(copy.doc, step.value)
    expect(copy.doc.store.pendingStructs).toBeNull()
    if (count++ < 9) edit(count + 5)
  }
  Y.applyUpdate(copy.doc, step.value)
  expect(count).toBeGreaterThan(9)
  expect(copy.serialize()).toEqual(first.serialize())
  expect(Y.encodeStateVector(copy.doc)).toEqual(Y.encodeStateVector(first.doc))
})

it('misses no edit that is made while the state is captured ahead', async () => {
  const cdoc = open(...Array.from({ length: 200 }, (_, index) => layer(`l${index}`)))
  let round = 0
  await captureStateAhead(cdoc, () => cdoc.updateLayerProps(at, `l${round}`, { name: `edit ${round++}` }))
  expect(round).toBeGreaterThan(2)
  cdoc.removeLayers(at, ['l7'])
  const backend = new MemoryStorageBackend()
  await writeCollabSidecar(backend, 'a.hesk', captureCollabState(cdoc))
  warnings.mockClear()
  const loaded = await loadCollabDocumentFromSidecar(backend, 'a.hesk', cdoc.serialize())
  expect(loaded.serialize()).toEqual(cdoc.serialize())
  expect(warnings).not.toHaveBeenCalled()
})

it('ends alike for both editors, whatever they do to one list at once', () => {
  let seed = 1
  const random = (below: number) => ((seed = (seed * 1103515245 + 12345) % 2 ** 31), Math.floor(seed / 65536) % below)
  const changed = (layers: Layer[], round: number): Layer[] => {
    const index = random(layers.length || 1)
    const [one] = layers.slice(index, index + 1)
    if (!one || random(3) === 0) return layers.toSpliced(index, 0, layer(`new${round}${random(1e6)}`))
    const rest = layers.toSpliced(index, 1)
    const edited = { ...one, x: random(9) }
    return [rest, rest.toSpliced(random(layers.length), 0, one), layers.with(index, edited)][random(3)]!
  }
  const first = open(...['a', 'b', 'c', 'd'].map((id) => layer(id)))
  const { second, sync } = join(first)
  for (let round = 0; round < 150; round++) {
    for (const cdoc of [first, second, first, second]) {
      const wanted = changed(cdoc.getLayers(at), round)
      cdoc.setVariantLayers(at, wanted)
      expect(cdoc.getLayers(at)).toEqual(wanted)
    }
    sync()
    for (const cdoc of [first, second]) cdoc.repairEditedVariants()
    expect(JSON.stringify(second.serialize())).toBe(JSON.stringify(first.serialize()))
    expect(new Set(ids(first)).size).toBe(ids(first).length)
  }
})
