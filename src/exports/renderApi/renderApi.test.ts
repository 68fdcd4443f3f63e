import { zipSync } from 'fflate'
import { afterEach, expect, it, vi } from 'vitest'
import type { Layer } from '../../layers/layer.ts'
import { FakeHostFiles } from '../../services/projectFolder/storage/fakeHostFiles.ts'
import { createRequestScope, emptyTexts, listRenderFields, reportFields } from './renderFields.ts'
import { findProjectOf, readPackagedContent, validateRenderFile, type FileContent } from './renderFile.ts'
import { pickSlideForRole } from './slideForRole.ts'

afterEach(() => vi.unstubAllGlobals())

it.each([
  ['file:///Users/a/My%20Show.hesk', '/Users/a/My Show.hesk'],
  ['\\Users\\a\\My Show.hesk', '/Users/a/My Show.hesk'],
  ['C:\\shows\\a.hesk', /absolute path/],
  ['/Users/../Users/a/My Show.hesk', /path segments/],
  ['/Users/a/My Show.txt', /point at a \.hesk file/],
  ['/Users/a/gone.hesk', 'No such file: /Users/a/gone.hesk'],
  ['library://a', /not resolvable yet/],
])('takes the reference %s as %s', async (reference, expected) => {
  const host = new FakeHostFiles()
  host.put('/Users/a/My Show.hesk', '{}')
  vi.stubGlobal('desktopAPI', { fs: host.fs })
  const path = validateRenderFile(reference)
  if (typeof expected === 'string' && expected.startsWith('/')) expect(await path).toBe(expected)
  else await expect(path).rejects.toThrow(expected)
})

it('finds the project around a file, however deep it lies', async () => {
  const host = new FakeHostFiles()
  host.put('/w/Project/project.hesk', '{}')
  vi.stubGlobal('desktopAPI', { fs: host.fs })
  expect(await findProjectOf('/w/Project/files/more/Deck.hesk')).toBe('/w/Project')
  expect(await findProjectOf('/w/Deck.hesk')).toBeNull()
})

it.each([
  [{ 'a.txt': '' }, 'P.hesk is a ZIP .hesk with no project.hesk inside.'],
  [{ 'project.hesk': '{' }, "P.hesk's project.hesk is not valid JSON."],
  [{ 'project.hesk': '{"files":[]}' }, 'P.hesk names no content file.'],
  [{ 'project.hesk': '{"files":[{"filename":"D.hesk"}]}' }, 'P.hesk is missing files/D.hesk.'],
  [
    { 'project.hesk': '{"files":[{"filename":"D.hesk"}]}', 'files/D.hesk': '-' },
    "P.hesk's files/D.hesk is not valid JSON.",
  ],
])('tells what is wrong with the package %j', async (entries, message) => {
  const files = Object.entries(entries).map(([name, text]) => [name, new TextEncoder().encode(text)])
  await expect(readPackagedContent(zipSync(Object.fromEntries(files)), 'P.hesk')).rejects.toThrow(message)
})

const slides = [{ stageOnly: true, designRole: 'title' }, null, { designRole: 'lyrics' }, { designRole: 'event' }, {}]
it.each([
  [null, 2, 'lyrics', false],
  ['event', 3, 'event', false],
  ['offering', 3, 'event', true],
  ['title', 4, 'generic', true],
  ['generic', 4, 'generic', false],
])('gives for the role %s slide %i', (requested, index, used, substituted) => {
  const chain = (role: string) => (role === 'offering' ? ['event', 'generic'] : ['generic'])
  const picked = pickSlideForRole(slides, requested, chain)!
  expect(picked).toMatchObject({ index, resolution: { requested, used, substituted } })
  expect(Boolean(picked.resolution.message)).toBe(substituted)
})

it('lists what a request can fill in, and empties a text for an empty field', () => {
  const text = (template: string, content: string) =>
    ({ type: 'text', text: { content, dataBinding: { template } } }) as unknown as Layer
  const [title, date] = [text('{api.title}', 'Welcome'), text('{api:title}, {clock.now} {api.day}', '')]
  const file = {
    slides: [
      { designRole: 'title', layers: [date] },
      { variants: { 'en.hd.main': { layers: [title, { type: 'text' }] } } },
    ],
  } as unknown as FileContent
  const fields = listRenderFields(file)
  expect(fields).toEqual([
    { name: 'title', type: 'text', roles: ['title', 'generic'], fallback: 'Welcome' },
    { name: 'day', type: 'text', roles: ['title'], fallback: '' },
  ])
  expect(reportFields(fields, { title: '', odd: 'x' }, 'generic')).toEqual([
    { name: 'title', status: 'filled', value: '' },
    { name: 'odd', status: 'unknown', value: 'x' },
  ])
  const [emptied, kept] = emptyTexts([title, date], createRequestScope({ title: '' }, {}))
  expect([emptied!.text, kept]).toEqual([{ content: '' }, date])
})
