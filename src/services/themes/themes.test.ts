import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Swatch } from '../../fills/swatchRef.ts'
import { _resetCache, setConfigPath } from '../app/config.ts'
import { builtInThemes } from '../../layers/templates/builtInThemes.ts'
import type { HeskFile } from '../../model/records.ts'
import { FakeHostFiles } from '../projectFolder/storage/fakeHostFiles.ts'
import { ensureFoundationalThemes, foundationalThemesToReseed } from './ensureFoundationalThemes.ts'
import { ThemeCoverGenerationQueue } from './themeCoverGenerationQueue.ts'
import { designateProjectAsTheme, renameThemeDesignation, undesignateProject } from './themeDesignationRegistry.ts'
import { loadThemes } from './themePersistence.ts'
import {
  excludeProjectFromThemes,
  reseedFoundationalTheme,
  writeThemeTemplatesAndBrand,
} from './themeProjectService.ts'
import { importThemeSwatches } from './themeSwatches.ts'

let host: FakeHostFiles
beforeEach(() => {
  host = new FakeHostFiles()
  vi.stubGlobal('desktopAPI', { isDesktopHost: true, fs: host.fs })
  vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {} })
  _resetCache()
  setConfigPath('/w')
})
afterEach(() => vi.unstubAllGlobals())

const templatesOf = (path: string) => host.json<unknown>(`${path}/files/Templates.hesk`) as HeskFile
const list = async () => (await loadThemes('/w')).map(({ name }) => name).toSorted()

it('gives a workspace its built-in themes once', async () => {
  await ensureFoundationalThemes('/w')
  await ensureFoundationalThemes('/w')
  const themes = await loadThemes('/w')
  expect(themes.map(({ name }) => name).toSorted()).toEqual(['Aurora', 'Masks', 'Paper', 'Stage', 'Stage Screens'])
  expect(themes[0]).toMatchObject({ source: 'default', readOnly: true })
  const { slides, formats } = templatesOf(themes[0]!.projectPath)
  expect(formats[0]).toBe('hd')
  expect(slides.map(({ designRole }) => designRole)).toEqual(expect.arrayContaining(['title', 'lyrics', 'scripture']))
})

it('keeps what the user made of a built-in theme, and leaves it alone while it can’t be read', async () => {
  await ensureFoundationalThemes('/w')
  const path = '/w/Themes/Stage'
  const { slides } = templatesOf(path)
  await writeThemeTemplatesAndBrand(path, [{ ...slides[0]!, notes: 'mine' }], undefined)
  const newer = { name: 'Stage 2', slides, foundationalVersion: 9 }
  expect(await reseedFoundationalTheme(path, newer)).toEqual({
    preservedEdits: true,
    kept: 1,
    added: slides.length - 1,
  })
  expect(templatesOf(path).slides[0]).toMatchObject({ notes: 'mine' })
  expect(host.json(`${path}/project.hesk`)).toMatchObject({ name: 'Stage', foundationalVersion: 9 })

  host.put(`${path}/files/Templates.hesk`, '{"half')
  await reseedFoundationalTheme(path, { ...newer, foundationalVersion: 10 })
  expect(host.json(`${path}/project.hesk`)).toMatchObject({ foundationalVersion: 9 })
})

it('brings newer templates to every copy of a built-in theme', () => {
  const copy = (projectPath: string, version: number, foundationalKey = 'stage') => ({
    projectPath,
    version,
    foundationalKey,
  })
  const found = [copy('/a', 1), copy('/b', 2), copy('/c', 1), copy('/d', 0, 'gone')]
  const paths = foundationalThemesToReseed(found, builtInThemes, 2).map(({ projectPath }) => projectPath)
  expect(paths).toEqual(['/a', '/c'])
})

it('lists projects that were marked as themes, also when their folder is gone', async () => {
  host.put('/p/Easter/project.hesk', { id: 'easter', name: 'Easter' })
  const first = await designateProjectAsTheme('/w', '/p/Easter', 'Spring')
  await Promise.all([
    designateProjectAsTheme('/w', '/p/Gone', 'Gone'),
    designateProjectAsTheme('/w', '/p/Easter', 'May'),
  ])
  const themes = await loadThemes('/w')
  expect(themes).toMatchObject([
    { id: 'easter', name: 'May', designated: true },
    { id: 'missing:/p/Gone', name: 'Gone', missing: true },
  ])
  expect(host.json<{ designations: object[] }>('/w/Settings/themeDesignations.json').designations[0]).toMatchObject({
    designatedAt: first.designatedAt,
  })
  await renameThemeDesignation('/w', '/p/Gone', '/p/Back', 'Back')
  await undesignateProject('/w', '/p/Easter')
  expect(await list()).toEqual(['Back'])
})

it('finds a project that was marked as a theme after the workspace moved', async () => {
  host.put('/w/Projects/Easter/project.hesk', { id: 'easter', name: 'Easter' })
  await designateProjectAsTheme('/w', '/before/Projects/Easter', 'Easter')
  expect(await loadThemes('/w')).toMatchObject([{ id: 'easter', projectPath: '/w/Projects/Easter' }])
  await undesignateProject('/w', '/w/Projects/Easter')
  expect(await list()).toEqual([])
})

it('takes whole packs for themes, until they are excluded', async () => {
  for (const name of ['whole', 'partly', 'empty']) {
    const files = name === 'empty' ? [] : [{ filename: 'a.hesk', type: 'design' }]
    host.put(`/w/Downloads/${name}/project.hesk`, { id: name, name, type: 'project', files })
    host.put(`/w/Downloads/${name}/files/a.hesk`, {})
  }
  host.put('/w/Settings/packs.json', { packs: { partly: { name: 'partly', hydration: 'partial' } } })
  expect(await list()).toEqual(['whole'])
  await excludeProjectFromThemes('/w/Downloads/whole')
  expect(await list()).toEqual([])
})

const swatch = (id: string, value: string) => ({ id, kind: 'color', name: id, value }) as Swatch
it('never gives a project’s own colour to a theme’s slide', () => {
  const paint = (swatchId: string) => ({ type: 'color', color: '', colorRef: { swatchId, source: 'project' } })
  const theme = { main: swatch('main', '#111111'), new: swatch('new', '#222222') }
  const { value, added } = importThemeSwatches([paint('main'), paint('new')], theme, {
    main: swatch('main', '#ffffff'),
  })
  expect(value[0]).toEqual({ type: 'color', color: '#111111' })
  expect(value[1]).toMatchObject({ color: '#222222', colorRef: { swatchId: 'new' } })
  expect(Object.keys(added)).toEqual(['new'])
})

it('draws one cover at a time and one for each key', async () => {
  const queue = new ThemeCoverGenerationQueue<string>()
  const log: string[] = []
  const job = (name: string) => async () => {
    log.push(name)
    if (name === 'bad') throw new Error('no picture')
    return name
  }
  const results = [queue.enqueue('a', job('first')), queue.enqueue('a', job('second')), queue.enqueue('b', job('bad'))]
  expect(await Promise.all(results)).toEqual(['first', 'first', null])
  expect(await queue.enqueue('a', job('again'))).toBe('again')
  expect(log).toEqual(['first', 'bad', 'again'])
})
