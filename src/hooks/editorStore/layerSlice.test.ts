/*
 * Exercises the layer actions through the store: locks, resizing, text fitting, anchors, flipping,
 * copying, stacking, grouping and deletion. A test opens slides with small boxes, calls actions
 * and reads the layers back with a fresh getState, because a state read before a write still holds
 * the old list. The clock is faked since the thumbnail throttle depends on it. Stacking and
 * grouping run with and without live collaboration and must end the same.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createFill } from '../../fills/createFill.ts'
import { createTextLayer } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import { forgetAllCollabDocuments } from '../collabDocument/documentRegistry.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { openDocument } from './documentFixture.ts'
import { box, openSlides, slideOf } from './storeFixture.ts'

const { getState, setState } = useEditorStore
const layer = (id: string) => getState().layers.find((one) => one.id === id)!
/**
 * A zIndex of 0 is replaced by the place in the list, so boxes opened without one are stacked in
 * the order they are written.
 */
const open = (...layers: Layer[]) =>
  openSlides([slideOf('s', { 'en.hd': layers.map((one, zIndex) => ({ ...one, zIndex: one.zIndex || zIndex })) })])
const places = (...ids: string[]) => ids.map((id) => [layer(id).x, layer(id).y])

beforeEach(() => vi.useFakeTimers())
afterEach(() => {
  forgetAllCollabDocuments()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

// The last column counts writes through renderVersion. A patch whose keys are all locked is
// filtered down to nothing and must not write; with x alone locked, y still gets through.
it.each([
  ['a locked place', { lockedProperties: ['x'] }, { x: 10 }, { x: 0 }, 0],
  ['the rest of a patch', { lockedProperties: ['x'] }, { x: 10, y: 5 }, { x: 0, y: 5 }, 1],
  ['a locked layer', { locked: true }, { x: 10 }, { x: 0, locked: true }, 0],
  ['the lock itself', { locked: true }, { locked: false }, { locked: false }, 1],
])('locks: %s', (_name, fields, patch, expected, writes) => {
  open(box('a', fields))
  const before = getState().renderVersion
  getState().updateLayer('a', patch)
  expect(layer('a')).toMatchObject(expected)
  expect(getState().renderVersion - before).toBe(writes)
})

it('resizing a frame places its children and ends its automatic width', () => {
  const frame = { clipChildren: true, layout: 'free', gap: 0, padding: { top: 0, right: 0, bottom: 0, left: 0 } }
  open(
    box('f', { type: 'frame', width: 200, height: 100, frame: { ...frame, autoSizeX: true } }),
    box('right', { parentId: 'f', x: 150, width: 50, constraints: { hMode: 'right', vMode: 'top' } }),
    box('wide', { parentId: 'f', x: 20, width: 160, constraints: { hMode: 'stretch', vMode: 'top' } }),
  )
  // The right-bound child ended at 150 + 50 = 200, the old edge, so it moves to 300 - 50 = 250.
  // The stretched one keeps 20 on both sides, which leaves 300 - 40 = 260.
  getState().updateLayer('f', { width: 300 })
  expect(layer('f').frame!.autoSizeX).toBe(false)
  expect(layer('right').x).toBe(250)
  expect(layer('wide')).toMatchObject({ x: 20, width: 260 })
})

it('new words are not drawn with the styles of the old ones', () => {
  const text = createTextLayer(0, 0, 'old words')
  const structuredText = { content: 'old words', lines: [] }
  open({ ...text, id: 't', text: { ...text.text!, structuredText } })
  // The patch spreads the held text, so it carries the very same structuredText object. That
  // identity, together with other content, marks the styles as stale; a newly built object would
  // be kept.
  getState().updateLayer('t', { text: { ...layer('t').text!, content: 'new words' } })
  expect(layer('t').text).toMatchObject({ content: 'new words' })
  expect(layer('t').text!.structuredText).toBeUndefined()
})

// A picture is shrunk to fit but not enlarged: 3840 on 1920 gives 0.5, while 100 by 50 keeps scale
// 1 and is centred at (1920 - 100) / 2 = 910 and (1080 - 50) / 2 = 515.
it.each([
  ['a large picture', [3840, 2160], { width: 1920, height: 1080 }, { x: 0, y: 0, width: 1920, height: 1080 }, 0.5],
  ['a small picture', [100, 50], { width: 1920, height: 1080 }, { x: 910, y: 515, width: 100, height: 50 }, 1],
  ['on a tall canvas', [1080, 1080], { width: 1080, height: 1920 }, { x: 0, y: 420, width: 1080, height: 1080 }, 1],
])('places %s in the middle of the canvas in use', (_name, [width, height], canvas, expected, scale) => {
  openSlides([slideOf('s', { 'en.hd': [] }, {}, canvas)])
  getState().addImageLayer('hesk-asset://a.png', width!, height!)
  expect(getState().layers[0]).toMatchObject(expected)
  expect(getState().layers[0]!.shape!.fills![0]!.image!.transform).toMatchObject({ scale })
})

it('deleting a group takes what lies in it, but not the children of a text of the same name', () => {
  // The child's parentId is the name Chorus, not an id, and two layers bear that name. It counts
  // as a reference to the group alone, so the child survives the text but not the group.
  open(
    box('words', { type: 'text', name: 'Chorus' }),
    box('group', { type: 'group', name: 'Chorus' }),
    box('child', { parentId: 'Chorus' }),
    box('inner', { type: 'group', parentId: 'group' }),
    box('deep', { parentId: 'inner' }),
  )
  getState().deleteLayer('words')
  expect(getState().layers.map((one) => one.id)).toEqual(['group', 'child', 'inner', 'deep'])
  getState().deleteLayers(['group'])
  expect(getState().layers).toEqual([])
})

it('marks the picture at once and once more during a drag', () => {
  open(box('a'))
  // The time of the last mark outlives a test, so the clock is first moved well past the interval.
  // Then x = 1 marks at once, x = 2 sets the timer, and x = 3 finds it pending.
  vi.advanceTimersByTime(10_000)
  const mark = vi.fn()
  setState({ markCurrentThumbnailDirty: mark })
  for (const x of [1, 2, 3]) getState().updateLayer('a', { x })
  expect(mark).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(1000)
  expect(mark).toHaveBeenCalledTimes(2)
})

it('a picture takes the size that its layer is given, unless that crops it', () => {
  openSlides([slideOf('1', { 'en.hd': [] })])
  getState().addImageLayer('a.png', 200, 100)
  const [{ id }] = getState().layers as [Layer]
  const image = () => getState().layers[0]!.shape!.fills![0]!.image!
  getState().updateLayer(id, { width: 100, height: 50 })
  expect(getState().layers[0]!.originalBounds).toEqual({ width: 100, height: 50 })
  expect(image().transform).toMatchObject({ cx: 50, cy: 25, scaleX: 0.5 })
  // A cropOrigin in the patch means a crop: the layer narrows to 60, while the picture keeps its
  // 100 by 50 and its centre at 50.
  getState().updateLayer(id, { width: 60, cropOrigin: { x: 40, y: 0 } })
  expect(getState().layers[0]!.originalBounds).toEqual({ width: 100, height: 50 })
  expect(image().transform!.cx).toBe(50)
})

it('a layer that follows the letters of a text stays beside them while they change', () => {
  const text = { ...createTextLayer(0, 0, 'Hi'), id: 'text', width: 800 }
  const anchor = { targetLayerId: 'text', point: 'r' as const, selfPoint: 'l' as const, bounds: 'ink' as const }
  const mark = box('mark', { width: 10, height: 10, anchor: { ...anchor, dx: 5, dy: 0 } })
  openSlides([slideOf('1', { 'en.hd': [text, mark] })])
  const markX = () => getState().layers.find((layer) => layer.id === 'mark')!.x
  getState().updateLayerText('text', 'Hey')
  // The text box is 800 wide, so a mark below 200 shows that the anchor goes by the right edge of
  // the letters and not by that of the box.
  const beside = markX()
  expect(beside).toBeGreaterThan(10)
  expect(beside).toBeLessThan(200)
  getState().updateLayerText('text', 'Hey everybody')
  expect(markX()).toBeGreaterThan(beside)
})

it('a box that grows with its text also grows with a few larger letters', () => {
  const text = createTextLayer(0, 0, 'Hi there')
  open({ ...text, id: 'text', width: 800, text: { ...text.text!, resize: 'auto-height' } })
  // This change of width fits the box to its text once, so the height read next is a measured one.
  // The selection from 3 to 8 covers the last word alone.
  getState().updateLayer('text', { width: 900 })
  const { height } = getState().layers[0]!
  getState().setTextSelection({ layerId: 'text', startIndex: 3, endIndex: 8, formatting: {} })
  getState().applyTextFormat({ fontSize: 300 })
  expect(getState().layers[0]!.height).toBeGreaterThan(height + 50)
})

it('a box grows with the words of the language that is shown', () => {
  const made = createTextLayer(0, 0, { literal: { values: { en: 'Hi', de: 'Hallo' } } })
  const text = { ...made, id: 'text', width: 200, text: { ...made.text!, resize: 'auto-height' as const } }
  openSlides([slideOf('1', { 'de.hd': [text] })])
  // The English value stays the same, so the height can change through the German words alone. The
  // long text is typed before the short one, so the box has to shrink again as well.
  const type = (de: string) => {
    getState().updateLayerText('text', { literal: { values: { en: 'Hi', de } } })
    return layer('text').height
  }
  expect(type('Hallo zusammen und herzlich willkommen')).toBeGreaterThan(type('Hallo') * 1.9)
})

it('a text with another font no longer follows the font of its theme', () => {
  const fontFamilyRef = { swatchId: 'title-font', source: 'project' as const }
  const [titled, plain] = ['titled', 'plain'].map((id) => ({ ...createTextLayer(0, 0, id), id }))
  const followsTheme = { ...titled!, text: { ...titled!.text!, fontFamily: 'Inter', fontFamilyRef } }
  open(followsTheme, { ...plain!, text: { ...plain!.text!, fontFamily: 'Lora' } })
  const held = () => layer('titled').text!
  // The patch carries the font and its reference unchanged, so a new size alone must leave the
  // link to the theme in place.
  getState().updateLayer('titled', { text: { ...held(), fontSize: 90 } })
  expect(held().fontFamilyRef).toEqual(fontFamilyRef)
  getState().copyTextStyle('plain')
  getState().pasteTextStyle(['titled'])
  expect([held().fontFamily, held().fontFamilyRef]).toEqual(['Lora', undefined])
})

it('a flipped group has its members on the other side, and a second flip brings them back', () => {
  const inGroup = { parentId: 'g', width: 100, height: 100 }
  const turned = box('turned', { ...inGroup, x: 300, rotation: 90 })
  open(box('g', { type: 'group' }), box('left', { ...inGroup, x: 10 }), turned)
  const places = () => ['left', 'turned'].map((id) => [layer(id).x, layer(id).flipX ?? false, layer(id).rotation])
  const before = places()
  // The members are passed along with their group but must be flipped once. Their box runs from 10
  // to 400, so each goes to 2 * 10 + 390 - x - 100: 10 becomes 300 and 300 becomes 10.
  getState().flipLayers('horizontal', ['g', 'left', 'turned'])
  expect(places()).toEqual([
    [300, true, 0],
    [10, true, -90],
  ])
  getState().flipLayers('horizontal', ['g'])
  expect(places()).toEqual(before)
})

it('pastes on another slide without pointing back at the first', () => {
  const mask = { id: 'm', type: 'shape', shapeSource: { layerId: 'shape', useStroke: false } }
  const a = [
    box('group', { type: 'group', x: 100, y: 100 }),
    box('shape', { parentId: 'group', x: 110, y: 110 }),
    box('masked', {
      parentId: 'elsewhere',
      masks: [mask] as unknown as Layer['masks'] & object,
      anchor: { targetLayerId: 'shape', point: 'c', dx: 0, dy: 0 },
    }),
    box('elsewhere', { type: 'group' }),
  ]
  openSlides([slideOf('1', { 'en.hd': a }), slideOf('2', { 'en.hd': [] })])
  getState().cutLayers(['group', 'shape', 'masked'])
  // The switch is not awaited, so the paste below relies on the new slide's layers being in the
  // store at once.
  void getState().setActiveSlide('2')
  getState().pasteLayers()
  const [group, shape, masked] = getState().layers as [Layer, Layer, Layer]
  // References inside the cut set point to the new ids. The parent of masked was not cut and does
  // not exist on this slide, so its parentId is dropped.
  expect(shape.parentId).toBe(group.id)
  expect(masked.masks![0]!.shapeSource!.layerId).toBe(shape.id)
  expect(masked.anchor!.targetLayerId).toBe(shape.id)
  expect(masked.parentId).toBeUndefined()
  // A group's contents stand on the canvas themselves, so they move with its box.
  expect([group.x, shape.x]).toEqual([120, 130])
})

it('a frame around a turned layer holds all of it', () => {
  open(box('a', { x: 100, y: 100, width: 200, height: 100, rotation: 90 }))
  getState().wrapLayersInFrame(['a'])
  const frame = getState().layers.find(({ type }) => type === 'frame')!
  // Turned by 90 about its centre 200, 150, the layer covers 100 by 200 from 150, 50. Its own
  // place becomes relative to the frame: 100 - 150 = -50 and 100 - 50 = 50.
  expect([frame.x, frame.y, frame.width, frame.height].map(Math.round)).toEqual([150, 50, 100, 200])
  expect([layer('a').x, layer('a').y].map(Math.round)).toEqual([-50, 50])
})

it('what lay in a frame keeps its place on a slide without the frame', () => {
  const group = box('group', { type: 'group', parentId: 'frame', x: 10, y: 10 })
  const inside = [group, box('a', { parentId: 'group', x: 10, y: 10 })]
  const frame = box('frame', { type: 'frame', x: 500, y: 300, width: 400, height: 400 })
  openSlides([slideOf('1', { 'en.hd': [frame, ...inside] }), slideOf('2', { 'en.hd': [] })])
  const newest = () =>
    getState()
      .layers.slice(-2)
      .map(({ x, y }) => [x, y])
  // On the same slide the copies keep 10, 10, measured from the frame. On the second slide the
  // frame's 500, 300 is added, and a paste offset of 20, which gives 530, 330. The group adds
  // nothing to its child's place.
  getState().copyLayers(['group'])
  getState().pasteLayers()
  expect(newest()).toEqual(inside.map(({ x, y }) => [x, y]))
  void getState().setActiveSlide('2')
  getState().pasteLayers()
  expect(newest()).toEqual([
    [530, 330],
    [530, 330],
  ])
})

// Pasting shifts by 20, but 1870 would push the layer over the edge, so it stops at 1920 - 100 =
// 1820. An original that lies outside gives a copy in the middle, at (1920 - 100) / 2 = 910.
it.each([
  ['held at the edge', { x: 1850, y: 500 }, [1820, 520]],
  ['brought back from outside', { x: 2000, y: 500 }, [910, 490]],
])('a pasted layer is %s', (_name, place, expected) => {
  open(box('a', { ...place, width: 100, height: 100 }))
  getState().copyLayers(['a'])
  getState().pasteLayers()
  expect([getState().layers[1]!.x, getState().layers[1]!.y]).toEqual(expected)
})

for (const isLive of [false, true])
  it(`stacks and groups the same with live collaboration ${isLive}`, () => {
    open(
      box('a', { x: 10, y: 10, width: 100, height: 50, zIndex: 3 }),
      box('b', { x: 200, y: 40, width: 20, height: 20, zIndex: 5 }),
      box('c', { zIndex: 9 }),
      box('tie', { zIndex: 9 }),
    )
    openDocument({ isLive })
    // c and tie share zIndex 9. The sort is stable, so the list order breaks the tie and c starts
    // out below, which is what bringForward has to change.
    const stack = () =>
      getState()
        .layers.toSorted((a, b) => a.zIndex - b.zIndex)
        .map((one) => one.id)
    getState().bringForward('c')
    expect(stack()).toEqual(['a', 'b', 'tie', 'c'])
    getState().sendToBack('c')
    expect(stack()).toEqual(['c', 'a', 'b', 'tie'])
    getState().groupLayers(['a', 'b'])
    const [group] = getState().selectedLayerIds as [string]
    expect(layer(group)).toMatchObject({ x: 10, y: 10, width: 210, height: 50 })
    expect(stack()).toEqual(['c', 'a', 'b', group, 'tie'])
    getState().wrapLayersInFrame([group])
    expect(places('a', 'b', group)).toEqual([
      [0, 0],
      [190, 30],
      [0, 0],
    ])
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
    getState().moveLayerToGroup(group, group)
    expect(warn).toHaveBeenCalledOnce()
    expect(layer(group).parentId).not.toBe(group)
    getState().ungroupLayers(group)
    expect(getState().layers.some((one) => one.id === group)).toBe(false)
    expect(layer('a').parentId).toBe(layer('b').parentId)
  })

for (const isLive of [false, true])
  it(`takes a group for one layer of the stack, live collaboration ${isLive}`, () => {
    open(box('a', { zIndex: 1 }), box('b', { zIndex: 2 }), box('c', { zIndex: 3 }))
    openDocument({ isLive })
    const topLevel = () =>
      getState()
        .layers.filter((one) => !one.parentId)
        .toSorted((a, b) => a.zIndex - b.zIndex)
        .map((one) => one.id)
    getState().groupLayers(['a', 'b'])
    const [group] = getState().selectedLayerIds as [string]
    expect(topLevel()).toEqual([group, 'c'])
    getState().bringForward(group)
    expect(topLevel()).toEqual(['c', group])
    getState().sendBackward(group)
    expect(topLevel()).toEqual([group, 'c'])
    getState().bringToFront(group)
    getState().ungroupLayers(group)
    // The members return at the place that the group had in the stack, above c, and in their own
    // order.
    expect(topLevel()).toEqual(['c', 'a', 'b'])
    // Chosen with what it holds, as a click on it does.
    getState().groupLayers(['a', 'b'])
    getState().selectLayer(getState().selectedLayerIds[0]!)
    getState().selectLayer('c', true)
    // Called without ids, this takes the selection. The result must be one outer group, with the
    // inner one kept whole inside it.
    getState().groupLayers()
    expect(topLevel()).toEqual(getState().selectedLayerIds)
    const inner = layer('a').parentId!
    // Of the three layers passed, just the outermost moves to the top level; otherwise the inner
    // group would be emptied.
    getState().moveLayersToGroup([inner, 'a', 'b'], null)
    expect([layer('a').parentId, layer('b').parentId, layer(inner).parentId]).toEqual([inner, inner, undefined])
  })

it('steps through the stack and leaves locked layers alone', () => {
  open(
    box('a', { zIndex: 1 }),
    box('b', { zIndex: 2 }),
    box('lock', { type: 'group', zIndex: 3, locked: true }),
    box('in', { parentId: 'lock', zIndex: 4 }),
  )
  getState().selectLayer('in')
  expect(getState().selectedLayerIds).toEqual([])
  // Stepping with true from an empty selection lands on the topmost layer, even though its group
  // is locked; the plain step after it wraps round to a at the bottom.
  getState().selectNextLayer(true)
  expect(getState().selectedLayerIds).toEqual(['in'])
  getState().selectNextLayer()
  expect(getState().selectedLayerIds).toEqual(['a'])
  getState().selectAllLayers()
  expect(getState().selectedLayerIds).toEqual(['a', 'b'])
})

it('stacks copies like their originals, whatever the order of the list', () => {
  // The list runs against the stack here: top comes first but has the higher zIndex. Copies
  // stacked in list order would end up reversed.
  open(box('top', { zIndex: 9 }), box('bottom', { zIndex: 1 }))
  const newestFromBottom = () =>
    getState()
      .layers.toSorted((a, b) => a.zIndex - b.zIndex)
      .slice(-2)
      .map(({ name }) => name)
  getState().copyLayers(['top', 'bottom'])
  getState().pasteLayers()
  expect(newestFromBottom()).toEqual(['bottom', 'top'])
  getState().duplicateLayers(['top', 'bottom'])
  expect(newestFromBottom()).toEqual(['bottom copy', 'top copy'])
})

it('a copy of the shape that masks a picture masks only what was copied with it', () => {
  open(box('shape', { isMaskSourceFor: ['photo'] }), box('photo'))
  getState().duplicateLayers(['shape'])
  // Copied alone, the shape loses the reference, for photo was not copied. Copied together, it
  // names the new photo's id.
  expect(getState().layers[2]).not.toHaveProperty('isMaskSourceFor')
  getState().duplicateLayers(['shape', 'photo'])
  const [shape, photo] = getState().layers.slice(-2) as [Layer, Layer]
  expect(shape.isMaskSourceFor).toEqual([photo.id])
})

it('gives copies fills of their own', () => {
  const fill = createFill('video', { video: { src: 'a.mp4' } as never })
  open(box('a', { shape: { type: 'rect', fills: [fill] } }))
  getState().duplicateLayers(['a'])
  const copy = getState().layers[1]!
  expect(copy).toMatchObject({ name: 'a copy', x: 20, y: 20 })
  expect(copy.shape!.fills![0]!.id).not.toBe(fill.id)
})

it('a question that is switched to another layout takes its parts along', async () => {
  open()
  const id = await getState().insertComponentGroup('ov-poll')
  getState().updateLayer(id, { group: { ...layer(id).group, componentLayout: 'lower-third' } })
  const parts = getState().layers.filter(({ parentId, visible }) => parentId === id && visible)
  // Comparing with six times true also checks the count: a lost or an additional visible part
  // fails the test too.
  expect(parts.map(({ y }) => y > layer(id).y && layer(id).y > 0)).toEqual(Array(6).fill(true))
})
