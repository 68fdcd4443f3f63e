import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createTextLayer } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import { _resetCache, setConfigPath } from '../../services/app/config.ts'
import { confirmService, type ConfirmOptions } from '../../services/app/confirmService.ts'
import { toastService } from '../../services/app/toastService.ts'
import { FakeHostFiles } from '../../services/projectFolder/storage/fakeHostFiles.ts'
import { ensureFoundationalThemes } from '../../services/themes/ensureFoundationalThemes.ts'
import { loadProjectSlides } from '../../services/projectFolder/project/folderReaders.ts'
import { loadThemeSwatches } from '../../services/themes/themeProjectService.ts'
import { deriveThemeStyle } from '../../services/themes/themeStyle.ts'
import { storeLiveCollabEnabled } from '../../services/collabDocument/liveCollab.ts'
import { forgetAllCollabDocuments } from '../collabDocument/documentRegistry.ts'
import { openDocument } from '../editorStore/documentFixture.ts'
import { box, openSlides, slideOf } from '../editorStore/storeFixture.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { loadTemplates } from './applyTheme.ts'
import { updateThemeBrandAction } from './updateThemeStyle.ts'

const { getState, setState } = useEditorStore
const text = (id: string, content: string): Layer => ({ ...createTextLayer(0, 0, content), id })
const toasts: string[] = []
let endToasts = () => {}
beforeEach(async () => {
  const host = new FakeHostFiles()
  vi.stubGlobal('desktopAPI', { isDesktopHost: true, fs: host.fs })
  vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {} })
  vi.spyOn(console, 'log').mockReturnValue()
  _resetCache()
  setConfigPath('/w')
  await ensureFoundationalThemes('/w')
  await getState().loadThemesFromStorage('/w')
  toasts.length = 0
  endToasts = toastService.subscribe(({ message }) => void toasts.push(message))
})
afterEach(() => {
  endToasts()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})
const chooseTheme = (key: string) =>
  getState().setActiveTheme(getState().themes.find(({ foundationalKey }) => foundationalKey === key)!.id)
const wordsOf = (slideId: string) =>
  getState()
    .slides.find(({ id }) => id === slideId)!
    .layers.flatMap((layer) => layer.text?.content || [])

it('restyles a whole file in one step that undo takes back, with the words of the last second', async () => {
  openSlides([
    slideOf('a', { 'en.hd': [text('t', 'Easter'), box('logo')] }, { designRole: 'title' }),
    slideOf('b', { 'en.hd': [text('l', 'Amazing grace')] }, { designRole: 'lyrics' }),
    slideOf('c', { 'en.hd': [text('x', 'As it is')] }),
  ])
  chooseTheme('paper')
  getState().updateLayer('t', { text: { ...getState().layers[0]!.text!, content: 'Easter morning' } })
  const before = getState().layers
  const asked: ConfirmOptions[] = []
  const end = confirmService.subscribe((request) => {
    asked.push(request.options)
    request.resolve(true)
  })
  expect(await getState().requestThemeApplyToFile({ confirm: true })).toBe(true)
  end()
  expect(asked[0]).toMatchObject({ title: 'Re-theme with "Paper"?', body: 'This re-themes 2 slides across 1 format.' })
  expect(toasts).toEqual(['"Paper" applied — 0 re-flowed · 2 re-styled · 1 left as designed'])
  expect([wordsOf('a'), wordsOf('b'), wordsOf('c')]).toEqual([['Easter morning'], ['Amazing grace'], ['As it is']])
  expect(getState().layers.some(({ id }) => id === 'logo')).toBe(true)
  expect(getState().slides[0]!.variants['en.hd.main']!.backgroundColor).toBe('#f6f1e7')
  expect(getState().slides[0]!.themeRef?.themeId).toBe(getState().activeThemeId)

  getState().undo()
  expect(getState().layers).toEqual(before)
  expect(getState().slides[1]!.layers.map(({ id }) => id)).toEqual(['l'])
})

it.each([true, false])('undoes the theme from its note, and nothing that came after it (live: %s)', async (isLive) => {
  const slides = () => [slideOf('a', { 'en.hd': [text('t', 'Easter')] }, { designRole: 'title' })]
  let press = () => {}
  vi.spyOn(toastService, 'successWithAction').mockImplementation((_text, { onClick }) => void (press = onClick))
  const apply = async () => {
    openSlides(slides())
    openDocument({ isLive })
    chooseTheme('paper')
    await getState().requestThemeApplyToFile()
    return getState().layers.map(({ id }) => id)
  }
  await apply()
  press()
  press()
  expect([getState().layers.map(({ id }) => id), toasts]).toEqual([['t'], []])

  const themed = await apply()
  const words = () => getState().layers.find(({ text: own }) => own?.content === 'Easter')!
  getState().updateLayer(words().id, { x: 7 })
  getState().pushHistory(true)
  press()
  expect(getState().layers.map(({ id }) => id)).toEqual(themed)
  expect([words().x, toasts.length]).toEqual([7, 1])
  getState().undo()
  setState({ activeFileId: 'g' })
  press()
  expect([getState().layers.map(({ id }) => id), toasts.length]).toEqual([themed, 2])
  forgetAllCollabDocuments()
  storeLiveCollabEnabled(false)
})

it.each([true, false])('writes the new look into the document of the file (live: %s)', async (isLive) => {
  openSlides([
    slideOf('a', { 'en.hd': [text('t', 'Easter')] }, { designRole: 'title' }),
    slideOf('b', { 'en.hd': [text('l', 'Amazing grace')] }, { designRole: 'lyrics' }),
  ])
  const cdoc = openDocument({ isLive })
  chooseTheme('paper')
  await getState().requestThemeApplyToFile()
  const stored = (slideId: string) => cdoc.getLayers({ slideId, variantKey: 'en.hd.main' }).map(({ id }) => id)
  for (const { id, layers } of getState().slides) expect(stored(id)).toEqual(layers.map((layer) => layer.id))
  expect(getState().layers.map(({ id }) => id)).toEqual(stored('a'))
  expect(wordsOf('a')).toEqual(['Easter'])
  getState().undo()
  expect([stored('a'), stored('b')]).toEqual([['t'], ['l']])
  expect(getState().layers.map(({ id }) => id)).toEqual(['t'])
  forgetAllCollabDocuments()
  storeLiveCollabEnabled(false)
})

it('changes nothing after a no, and says why a theme has nothing to change', async () => {
  openSlides([slideOf('a', { 'en.hd': [text('t', 'Easter')] }, { designRole: 'title' })])
  chooseTheme('stage')
  const { slides } = getState()
  const end = confirmService.subscribe((request) => request.resolve(false))
  expect(await getState().requestThemeApplyToFile({ confirm: true })).toBe(false)
  end()
  expect(getState().slides[0]!.layers).toEqual(slides[0]!.layers)
  setState({ slides: [{ ...slides[0]!, designRole: 'blank' }] })
  expect(await getState().requestThemeApplyToFile()).toBe(false)
  expect(toasts).toEqual(['“Stage” has no templates for these slides’ roles, so nothing changed.'])
})

it('begins a slide from a template, and gives one slide another look', async () => {
  openSlides([slideOf('a', { 'en.hd': [text('t', 'Easter')] })])
  chooseTheme('aurora')
  const theme = getState().getActiveTheme()!
  const templates = await loadTemplates(theme)
  const idOf = (role: string) => templates.find(({ designRole }) => designRole === role)!.id
  const quote = { projectId: theme.projectPath, fileId: '', slideId: idOf('quote') }
  await getState().applyTemplateRefToCurrentSlide(quote)
  expect(wordsOf('a')).toEqual(['Easter'])
  expect(getState().slides[0]!.themeRef).toEqual({ themeId: theme.id, templateSlideId: quote.slideId })

  const added = await getState().addSlideFromTemplateRef({ ...quote, projectId: '', slideId: idOf('lyrics') })
  const slide = getState().slides.find(({ id }) => id === added)!
  expect(slide).toMatchObject({ designRole: 'lyrics', name: 'Lyrics' })
  expect(Object.keys(slide.variants)).toEqual(['en.hd.main'])
  getState().undo()
  getState().undo()
  expect(getState().slides.map(({ id, themeRef }) => [id, themeRef])).toEqual([['a', undefined]])
})

it('restyles a file that is not the open one, which stays open', async () => {
  openSlides([slideOf('a', { 'en.hd': [text('t', 'Open')] }, { designRole: 'title' })])
  const other = slideOf('z', { 'en.hd': [text('o', 'Other')] }, { designRole: 'title', fileId: 'g' })
  setState((state) => ({ slides: [...state.slides, other] }))
  chooseTheme('stage')
  expect(await getState().applyThemeToPresentationFile('g')).toBe(true)
  expect(getState().activeFileId).toBe('f')
  expect(getState().slides.map((slide) => Boolean(slide.themeRef))).toEqual([false, true])
  expect(wordsOf('z')).toEqual(['Other'])
})

it('leaves the slides of a theme alone when a copy of it gets other colors', async () => {
  openSlides([slideOf('a', { 'en.hd': [text('t', 'Easter')] }, { designRole: 'title' })])
  const other = slideOf('z', { 'en.hd': [text('o', 'Other')] }, { designRole: 'title', fileId: 'g' })
  setState((state) => ({ slides: [...state.slides, other] }))
  chooseTheme('paper')
  await getState().requestThemeApplyToFile()
  const backgrounds = () => getState().slides.map(({ variants }) => variants['en.hd.main']!.backgroundColor)
  const baseThemeId = getState().activeThemeId!
  vi.stubGlobal('desktopAPI', { ...globalThis.desktopAPI, getDocumentsPath: async () => '/documents' })
  const copyId = await getState().createThemeFromBaseAction({ baseThemeId, name: 'Ours' })
  const { projectPath } = getState().getThemeById(copyId)!
  const style = deriveThemeStyle(await loadProjectSlides(projectPath), await loadThemeSwatches(projectPath))
  await updateThemeBrandAction(getState, copyId, { brand: {}, style: { ...style, background: '#102030' } })
  getState().setActiveTheme(copyId)
  expect(await getState().applyThemeToPresentationFile('g')).toBe(true)
  expect(backgrounds()).toEqual(['#f6f1e7', '#102030'])
})

it('keeps the last ten themes, and forgets one that was deleted', async () => {
  for (let count = 0; count < 12; count++) getState().addTheme({ id: `t${count}`, name: 'T', projectPath: '' })
  for (let count = 0; count < 12; count++) getState().setActiveTheme(`t${count}`)
  getState().setActiveTheme('t5')
  expect(getState().recentThemeIds).toEqual(['t5', 't11', 't10', 't9', 't8', 't7', 't6', 't4', 't3', 't2'])
  const builtIn = getState().themes.find(({ readOnly }) => readOnly)!
  vi.spyOn(console, 'warn').mockReturnValue()
  expect(await getState().deleteTheme(builtIn.id)).toBe(false)
  expect(await getState().deleteTheme('t5')).toBe(true)
  expect(getState()).toMatchObject({ activeThemeId: null })
  expect(getState().recentThemeIds).not.toContain('t5')
})
