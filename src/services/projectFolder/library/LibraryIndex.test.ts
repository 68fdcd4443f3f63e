import { afterEach, expect, it, vi } from 'vitest'
import { fileEntryOf, projectEntryOf, type LibraryOrigin } from './libraryEntries.ts'
import { indexSignature, LibraryIndex } from './LibraryIndex.ts'

const project = (id: string, folderPath: string, origin: LibraryOrigin = 'workspace') =>
  projectEntryOf({ type: 'project', id }, folderPath, { origin })!
const file = (id: string, projectId: string, folderPath: string, origin: LibraryOrigin = 'workspace') =>
  fileEntryOf({ id, type: 'presentation', name: id }, `${folderPath}/files/${id}.hesk`, projectId, { origin })!
const [own, copy] = ['/w/Projects/Easter', '/w/Downloads/easter-pack']
afterEach(() => vi.restoreAllMocks())

it.each([
  [[own, copy], 'ignoring pack copy at /w/Downloads/easter-pack (original at /w/Projects/Easter)'],
  [[copy, own], 'original at /w/Projects/Easter displaces pack copy at /w/Downloads/easter-pack'],
])("keeps the user's project beside a pack's copy of it: %j", (folders, notice) => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const index = new LibraryIndex()
  for (const folder of folders) {
    if (index.upsertProject(project('p', folder))) index.upsertFile(file(folder, 'p', folder))
  }
  expect(index.getAllProjects().map(({ folderPath }) => folderPath)).toEqual([own])
  expect(index.getAllFiles().map(({ id }) => id)).toEqual([own])
  expect(warn).toHaveBeenCalledWith(`[LibraryIndex] duplicate project id p: ${notice}`)
})

it("prefers the user's copy of a file to a pack's, and the workspace to shared folders", () => {
  const index = new LibraryIndex()
  index.upsertProject(project('pack', copy))
  index.upsertFile(file('f', 'pack', copy))
  index.upsertProject(project('shared', '/cloud/Team', 'shared'))
  index.upsertFile(file('f', 'shared', '/cloud/Team', 'shared'))
  expect(index.getFile('f')?.projectId).toBe('pack')
  index.upsertProject(project('mine', own))
  index.upsertFile(file('f', 'mine', own))
  expect(index.getFile('f')?.projectId).toBe('mine')
  expect(index.getPreferredFiles().map(({ projectId }) => projectId)).toEqual(['shared', 'mine'])
})

it('lists a conflicted copy with its file, whichever is found first, until it is gone', () => {
  const index = new LibraryIndex()
  const address = project('p', own)
  index.upsertProject(address)
  const changed = vi.fn()
  index.setOnChange(changed)
  index.recordConflictedFile(address, 'f', '/a')
  expect(changed).not.toHaveBeenCalled()
  index.upsertFile(file('f', 'p', own))
  index.recordConflictedFile(address, 'f', '/b')
  index.recordConflictedFile(address, 'f', '/b')
  expect(index.getFile('f')?.conflicts).toEqual(['/a', '/b'])
  index.forgetConflict('/a')
  expect(index.getFile('f')?.conflicts).toEqual(['/b'])
  expect(changed).toHaveBeenCalledTimes(3)
})

it('reads caches of older versions, and drops what lies outside the workspace', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const index = new LibraryIndex()
  for (const folder of [own, '/elsewhere/X']) index.upsertProject(project(folder, folder))
  const old = JSON.parse(JSON.stringify(index)) as ReturnType<LibraryIndex['toJSON']>
  for (const entry of old.projects) delete (entry as Partial<typeof entry>).origin
  const read = LibraryIndex.fromJSON(old, { workspaceRoot: '/w' })
  expect(read.getAllProjects()).toEqual([project(own, own)])
  const notice = 'dropped 1 cached entries with no origin outside the workspace root (first: /elsewhere/X)'
  expect(warn).toHaveBeenCalledWith(`[LibraryIndex] ${notice}`)
})

it('has one signature for the same content in any order, whatever is reachable', () => {
  const make = (...folders: string[]) => {
    const index = new LibraryIndex()
    for (const folder of folders) index.upsertProject(project(folder, folder))
    return index
  }
  const [one, other] = [make('/a', '/b'), make('/b', '/a')]
  other.setAvailabilityUnderRoot('/a', false)
  expect(indexSignature(one)).toBe(indexSignature(other))
  other.upsertProject(project('/c', '/c', 'shared'))
  expect(indexSignature(one)).not.toBe(indexSignature(other))
  expect(indexSignature(one)).toBe(indexSignature(other, { excludeOrigins: ['shared'] }))
})

it.each([
  [{ name: ' ', role: 'library' }, 'Library'],
  [{ name: '' }, 'Easter'],
  [{ name: ' Christmas ' }, 'Christmas'],
])('names the project of %j "%s"', (manifest, name) => {
  expect(projectEntryOf({ type: 'project', id: 'p', ...manifest }, own, { origin: 'workspace' })?.name).toBe(name)
})
