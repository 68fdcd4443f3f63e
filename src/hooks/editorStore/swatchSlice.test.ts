import { beforeEach, expect, it } from 'vitest'
import { createFill } from '../../fills/createFill.ts'
import type { Swatch } from '../../fills/swatchRef.ts'
import { createTextLayer } from '../../layers/factories.ts'
import { resolveRenderStateSwatches } from '../../layers/resolvedState.ts'
import type { SlideRenderState } from '../../layers/renderState.ts'
import { stampOfSlide } from '../../previews/stillStamps.ts'
import '../slidePictures.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { buildResolverContext } from './resolverContext.ts'
import { box, openSlides, slideOf } from './storeFixture.ts'
import { markSwatchThumbnailsDirty } from './swatchThumbnails.ts'

const { getState } = useEditorStore
const blue: Swatch = {
  id: 'blue',
  kind: 'color',
  name: 'Blue',
  value: '#0000ff',
  permissions: { editable: false, replaceable: false },
  ephemeral: true,
  createdAt: 1,
  lastModified: 1,
}
const plain = (color: string) => createFill('color', { color })
const linked = (swatchId: string) =>
  createFill('color', { color: '#777777', colorRef: { swatchId, source: 'project' } })
const fillsOf = (slide: number) => getState().slides[slide]!.layers.flatMap((layer) => layer.fills ?? [])

beforeEach(() => {
  openSlides([])
  getState().resetSwatches()
  getState().addSwatch(blue)
})

it('copies a swatch as one that may be edited', () => {
  const id = getState().duplicateSwatch('blue')!
  const permissions = { editable: true, replaceable: false }
  expect(getState().swatches[id]).toMatchObject({ id, name: 'Blue copy', pinned: true, permissions, value: '#0000ff' })
  expect(getState().swatches[id]).not.toHaveProperty('ephemeral')
  expect(getState().duplicateSwatch('gone')).toBeUndefined()
})

it('offers the modes that swatches have values for', () => {
  for (const name of [' Night ', 'Night', 'default', '  ']) getState().addThemeMode(name)
  expect(getState()).toMatchObject({ themeModes: ['default', 'Night'], activeThemeMode: 'Night' })
  getState().setSwatchModeValue('blue', 'Night', '#000033')
  getState().setSwatchModeValue('blue', 'default', '#0000aa')
  expect(getState().swatches['blue']).toMatchObject({ value: '#0000aa', modes: { Night: '#000033' } })
  getState().hydrateFromFile({ swatches: getState().swatches })
  expect(getState()).toMatchObject({ themeModes: ['default', 'Night'], activeThemeMode: 'default' })
})

it('keeps the slots of a swatch in one field or two', () => {
  const slots = () => {
    const { roleSlot, roleSlots } = getState().swatches['blue']!
    return [roleSlot, roleSlots]
  }
  getState().assignRoleSlot('blue', 'accent')
  getState().toggleRoleSlot('blue', 'text')
  expect(slots()).toEqual(['accent', ['accent', 'text']])
  getState().toggleRoleSlot('blue', 'accent')
  expect(slots()).toEqual(['text', undefined])
  getState().toggleRoleSlot('blue', 'text')
  expect(getState().swatches['blue']).not.toHaveProperty('roleSlot')
})

it('takes over what a file says, but keeps swatches that no file held yet', () => {
  const stored = { ...blue, id: 'stored' }
  getState().hydrateFromFile({ swatches: { stored } })
  expect(Object.keys(getState().swatches).sort()).toEqual(['blue', 'stored'])
  getState().hydrateFromFile({ swatches: {} })
  expect(Object.keys(getState().swatches)).toEqual(['blue'])
  expect(getState().serializeForFile()).toEqual({ swatches: {} })
})

it('replaces values within the scope, also on the canvas', () => {
  openSlides([
    slideOf('a', { 'en.hd': [box('a1', { fills: [plain('#ffffff'), linked('blue')] })] }),
    slideOf('b', { 'en.hd': [box('b1', { fills: [plain('#ffffff')] })] }, { fileId: 'other' }),
  ])
  const toBlue = { swatchId: 'blue', source: 'project' } as const
  const white = { literal: '#ffffff' }
  expect(getState().replaceRef({ scope: 'file', match: { literal: '#FFFFFF' }, replacement: toBlue })).toEqual({
    changed: 0,
  })
  expect(getState().replaceRef({ scope: 'file', match: white, replacement: toBlue })).toEqual({ changed: 1 })
  expect(fillsOf(0)[0]).toMatchObject({ color: '#ffffff', colorRef: toBlue })
  expect(getState().layers[0]!.fills![0]!.colorRef).toEqual(toBlue)
  expect(fillsOf(1)[0]!.colorRef).toBeUndefined()
  const red = { literal: '#ff0000' }
  expect(getState().replaceRef({ scope: 'project', match: { swatchId: 'blue' }, replacement: red })).toEqual({
    changed: 2,
  })
  expect(fillsOf(0).map((fill) => [fill.color, fill.colorRef])).toEqual([
    ['#ff0000', undefined],
    ['#ff0000', undefined],
  ])
})

it('makes one swatch of equal values, and takes fills off it again', () => {
  const photo = createFill('image', { image: { src: 'a.png', assetHash: 'h1' } })
  openSlides([slideOf('a', { 'en.hd': [box('a1', { fills: [plain('#ff0000'), photo, linked('gone')] })] })])
  const promote = (fillKind: 'color' | 'media', literalValue: string) =>
    getState().promoteLayerFill({ layerId: 'a1', fillKind, literalValue, name: 'New' }).swatchId
  const red = promote('color', '#ff0000')
  expect(promote('color', '#FF0000')).toBe(red)
  const picture = promote('media', 'h1')
  expect(getState().swatches[picture]!.value).toEqual({ assetHash: 'h1' })
  expect(fillsOf(0)[1]!.image).toMatchObject({ assetHash: 'h1', src: 'a.png', assetRef: { swatchId: picture } })
  getState().updateSwatch(red, { value: '#00ff00' })
  for (const fillKind of ['color', 'media'] as const) getState().detachLayerFill({ layerId: 'a1', fillKind })
  const [color, image, unresolved] = fillsOf(0)
  expect(color!.color).toBe('#00ff00')
  expect(image!.image!.assetHash).toBe('h1')
  expect(unresolved!.colorRef).toMatchObject({ swatchId: 'gone' })
  expect(fillsOf(0)[0]).not.toHaveProperty('colorRef')
  expect(fillsOf(0)[1]!.image).not.toHaveProperty('assetRef')
})

it('brings a changed colour to stills and outputs of the slides that use it, and to no others', () => {
  openSlides([
    slideOf('a', { 'en.hd': [box('a1', { fills: [linked('blue')] })] }),
    slideOf('b', { 'en.hd': [box('b1', { fills: [plain('#ffffff')] })] }),
  ])
  const stamps = () =>
    getState().slides.map((slide) => stampOfSlide({ projectPath: 'p', slide }, slide.variants['en.hd.main']!))
  const shown = () => {
    const state = { layers: getState().slides[0]!.layers } as SlideRenderState
    return resolveRenderStateSwatches(state, buildResolverContext(getState())).layers[0]!.fills![0]!.colorRef
  }
  const [a, b] = stamps()
  expect(shown()).toEqual({ literal: '#0000ff' })
  getState().updateSwatch('blue', { value: '#00ffff' })
  expect(shown()).toEqual({ literal: '#00ffff' })
  expect(stamps()[0]).not.toBe(a)
  expect(stamps()[1]).toBe(b)
  expect(getState().slides.map((slide) => slide.variants['en.hd.main']!.thumbnailDirty)).toEqual([true, undefined])
  openSlides([slideOf('b', { 'en.hd': [box('b1')] })])
  expect(markSwatchThumbnailsDirty(getState())).toBeNull()
})

it('locks a colour in use and edits it in every file, as one step for undo', () => {
  const painted = (id: string) =>
    slideOf(id, { 'en.hd': [{ ...box(id), fills: [plain('#ABCDEF'), plain('#000000')] }] })
  openSlides([painted('here'), painted('there')])
  useEditorStore.setState(({ slides }) => ({ slides: slides.with(1, { ...slides[1]!, fileId: 'other' }) }))
  const id = getState().lockLiteralSwatch({ ...blue, id: 'locked', value: '#abcdef' })
  const colors = () => [
    getState().swatches[id]!.value,
    getState().layers[0]!.fills![0]!.color,
    ...fillsOf(1).map(({ color }) => color),
  ]
  getState().editColorSwatch(id, '#ff0000')
  expect(colors()).toEqual(['#ff0000', '#ff0000', '#ff0000', '#000000'])
  getState().undo()
  expect(colors()).toEqual(['#abcdef', '#ABCDEF', '#abcdef', '#000000'])
  getState().redo()
  expect(colors()).toEqual(['#ff0000', '#ff0000', '#ff0000', '#000000'])
})

it('fits the texts of every slide anew when their font is changed', () => {
  const title: Swatch = { ...blue, id: 'title', kind: 'font', value: { family: 'Inter' } }
  getState().addSwatch(title)
  const made = createTextLayer(0, 0, 'Grace')
  const text = { ...made.text!, fontFamilyRef: { swatchId: 'title', source: 'project' as const } }
  const stale = { ...made, width: 900, height: 300, text: { ...text, textFit: 'scale-down', fittedFontSize: 5 } }
  openSlides([slideOf('1', { 'en.hd': [] }), slideOf('2', { 'en.hd': [stale] })])
  getState().editFontSwatch('title', 'Lora')
  const fitted = getState().slides[1]!.layers[0]!.text!
  expect([fitted.fontFamily, fitted.fittedFontSize]).toEqual(['Lora', undefined])
})
