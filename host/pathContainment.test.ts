import { expect, it } from 'vitest'
import { isOpenableWithDefaultApp } from './openableFiles.ts'
import {
  checkContainment,
  containedEntryPath,
  escapesProject,
  hasTraversalSegment,
  isDestPathSafe,
  isPathUnderRoot,
  isServableAssetPath,
  normalizeAssetPath,
  resolveInsideRoot,
} from './pathContainment.ts'

it.each([
  ['/a/bc', '/a/b', 'linux', false],
  ['/a/b', '/a/b/', 'linux', true],
  ['/a/b/../c', '/a/b', 'linux', false],
  ['/a', '/', 'linux', true],
  ['/a', '', 'linux', false],
  ['/Users/X/Proj', '/users/x', 'darwin', true],
  ['/Users/X/Proj', '/users/x', 'linux', false],
] as const)('%s under %s on %s: %s', (candidate, root, platform, expected) => {
  expect(isPathUnderRoot(candidate, root, platform)).toBe(expected)
})

it.each([
  ['a/..b', false],
  ['a/b..', false],
  ['a/../b', true],
  ['a\\..\\b', true],
  ['a\0b', true],
])('finds the step upwards in %j: %s', (path, expected) => {
  expect(hasTraversalSegment(path)).toBe(expected)
})

it.each([
  ['', '/p/previews'],
  ['sub/../x', '/p/previews/x'],
  ['../x', null],
  ['/etc/passwd', null],
  ['../previews-of-others/x', null],
  ['a\0', null],
])('resolves %j inside its folder as %j', (name, expected) => {
  expect(resolveInsideRoot('/p/previews', name)).toBe(expected)
})

it.each([
  ['', true],
  [7, true],
  ['/p/files/../../x.hesk', true],
  ['/Volumes/Show/files/a.hesk', false],
])('refuses %j as a project file: %s', (path, expected) => {
  expect(escapesProject(path)).toBe(expected)
})

it.each([
  ['/gone', 'missing', 'That folder does not exist.'],
  ['/file', 'alias', "That's a Finder alias, not a folder — pick the real folder it points at."],
  ['/', 'volume', 'Pick a folder, not a whole volume.'],
  ['/Volumes', 'volume', 'Pick a folder, not a whole volume.'],
  ['/link', 'inside-workspace', "That folder is inside your workspace — it's already in your Projects list."],
  ['/home', 'contains-workspace', 'That folder contains your workspace — pick a folder outside /home/ws.'],
  ['/shared/Easter', 'overlap', 'That folder overlaps the shared project "Team/Easter".'],
  ['/shared', 'overlap', 'That folder overlaps the shared project "Team/Easter".'],
  ['/nas/Show/files', 'overlap', 'That folder overlaps the shared project "/nas/Show".'],
  ['/Volumes/NAS/Show', undefined, undefined],
])('judges %s as a shared project: %s', (candidate, code, reason) => {
  const verdict = checkContainment(candidate, {
    workspaceRoot: '/home/ws',
    existing: [
      { path: '/shared/Easter', label: 'Team/Easter' },
      { path: '/nas/Show', label: '' },
    ],
    realpath: (path) => {
      if (path === '/gone') throw new Error('ENOENT')
      return path === '/link' ? '/home/ws/Projects/a' : path
    },
    isDirectory: (path) => path !== '/file',
  })
  expect(verdict).toEqual(code ? { ok: false, code, reason } : { ok: true })
})

it.each([
  ['/docs/a/b', true],
  ['/docs', false],
  ['/docs/a/../..', false],
  ['/docs/a\0', false],
  ['/DOCS/A', false],
  ['', false],
])('takes %j as a place below a folder: %s', (path, expected) => {
  expect(isDestPathSafe(path, '/docs', 'linux')).toBe(expected)
  expect(isDestPathSafe('/DOCS/A', '/docs', 'darwin')).toBe(true)
  expect(isDestPathSafe('/DOCS/', '/docs', 'darwin')).toBe(false)
})

it.each([
  ['a/b.png', '/out/a/b.png'],
  ['/abs/x', '/out/abs/x'],
  ['C:\\x\\y', '/out/x/y'],
  ['..\\evil', null],
  ['a/../../evil', null],
  ['a/..', null],
  ['/', null],
])('unpacks the entry %j to %j', (name, expected) => {
  expect(containedEntryPath(name, '/out')).toBe(expected)
})

it('serves workspace and assets, and nothing of a dead share', () => {
  expect(normalizeAssetPath('/x//proj/assets/../../secret')).toBe('/x/secret')
  const served = (path: string) => isServableAssetPath(path, ['/ws'], ['/dead'])
  expect(
    ['/x/proj/assets/../../secret', '/x/assets/a.png', '/ws/previews/a.webp', '/dead/assets/a.png'].map(served),
  ).toEqual([false, true, true, false])
})

it.each([
  ['Song.PDF ', true],
  ['clip.MOV', true],
  ['/x/x.hesk/', true],
  ['.bashrc', false],
  ['archive.tar.gz', false],
  ['README', false],
  ['run.sh. ', false],
  ['a.png\0.sh', false],
  [null, false],
])('opens %j with its default program: %s', (path, expected) => {
  expect(isOpenableWithDefaultApp(path)).toBe(expected)
})
