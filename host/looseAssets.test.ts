import { expect, it } from 'vitest'
import { locateLooseAssets, type LooseAssetFiles } from './looseAssets.ts'
import { firstOpenableInArgv, openedFileKind, openedFileKindFromBytes } from './openedFileKind.ts'

it.each([
  ['Show.HESK', null, 'hesk'],
  ['pack.HeskProject', null, 'heskproject'],
  ['show.hesk.bak', null, null],
  ['show', null, null],
  ['show.hesk', 'PK', 'heskproject'],
  ['show.hesk', 'P', 'hesk'],
  ['show.heskproject', '{}', 'heskproject'],
  ['show.zip', 'PK', null],
])('takes %s with the first bytes %s for %s', (path, first, kind) => {
  expect(openedFileKindFromBytes(path, first === null ? null : Buffer.from(first))).toBe(kind)
  if (first === null) expect(openedFileKind(path)).toBe(kind)
})

it('finds the file among switches and links of a launch', () => {
  expect(firstOpenableInArgv(['--open=x.hesk', 'zavivuvido://open/x.hesk', 'notes.txt', '/a.hesk'])).toBe('/a.hesk')
})

it('finds media in the nearest assets folder, by name or content', async () => {
  const paths = new Set([
    '/Show/assets/a.png',
    '/Show/assets/h1.mp4',
    '/Show/assets/stored.png',
    '/assets/a.png',
    '/assets/sub/b.png',
  ])
  const manifest = { assets: { h1: { storedName: 'gone.mp4' }, h2: { storedName: 'stored.png' }, h3: null } }
  const files: LooseAssetFiles = {
    isFile: async (path) => paths.has(path),
    list: async (folder) =>
      [...paths].filter((path) => path.startsWith(`${folder}/`)).map((path) => path.slice(folder.length + 1)),
    readText: async (path) => (path === '/Show/settings/assets.json' ? JSON.stringify(manifest) : '{'),
  }
  const query = { names: ['a.png', '../secret.png', 'sub/b.png', 7], hashes: ['h1', 'h2', 'h3', '..'] }
  expect(await locateLooseAssets('/Show/files/week.hesk', query, files)).toEqual({
    byName: { 'a.png': '/Show/assets/a.png' },
    byHash: { h1: '/Show/assets/h1.mp4', h2: '/Show/assets/stored.png' },
  })
  expect(await locateLooseAssets('/Show/1/2/3/4/5/6/7/week.hesk', query, files)).toMatchObject({
    byName: { 'a.png': '/Show/assets/a.png' },
  })
  expect(await locateLooseAssets('/Show/1/2/3/4/5/6/7/8/week.hesk', { names: 'a.png' }, files)).toEqual({
    byName: {},
    byHash: {},
  })
})
