import { afterEach, expect, it } from 'vitest'
import { forgetEverything, getState, openProject, projectPath, storedFile } from '../../hooks/saving/savingFixture.ts'
import { TroubledBackend } from '../../services/projectFolder/storage/troubledBackend.ts'
import { openProjectFile } from './openProjectFile.ts'

afterEach(forgetEverything)

it('opens a file that came into the open project after it was opened, once', async () => {
  const disk = new TroubledBackend()
  await openProject(disk, [storedFile('Old', { a: 'old' })])
  const path = `${projectPath}/files/Late.hesk`
  expect(await openProjectFile(projectPath, path)).toBeNull()
  await disk.writeJSON(path, storedFile('Late', { b: 'late' }))
  await Promise.all([openProjectFile(projectPath, path), openProjectFile(projectPath, path)])
  expect(getState().files.map(({ id }) => id)).toEqual(['Old', 'Late'])
  expect(getState().activeSlideId).toBe('b')
})
