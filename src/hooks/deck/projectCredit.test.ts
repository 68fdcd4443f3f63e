import { afterEach, expect, it, vi } from 'vitest'
import { ProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { DesktopStorageBackend } from '../../services/projectFolder/storage/desktopStorageBackend.ts'
import { FakeHostFiles } from '../../services/projectFolder/storage/fakeHostFiles.ts'
import { creditOfProject, withCredit } from './projectCredit.ts'

afterEach(() => vi.unstubAllGlobals())

it('shows the credit of a project only while its owner wants that, and inside the picture', async () => {
  const host = new FakeHostFiles()
  vi.stubGlobal('desktopAPI', { isDesktopHost: true, fs: host.fs, asset: { toProtocolUrl: (path: string) => path } })
  const sharing = { attributionText: 'Grace Hill — 2026', showAttributionOnOutput: true }
  host.put('/w/easter/project.hesk', JSON.stringify({ id: 'p', name: 'Easter', sharing }))
  expect(await creditOfProject('/w/easter')).toBe('Grace Hill — 2026')
  const project = new ProjectService('', new DesktopStorageBackend('/w/easter'))
  await project.loadProject()
  await project.updateProject({ sharing: { ...sharing, showAttributionOnOutput: false } } as never)
  expect(await creditOfProject('/w/easter')).toBe('')

  const [layer] = withCredit([], 'Grace Hill', { width: 1080, height: 1920 })
  expect(layer!.text!.content).toBe('Grace Hill')
  expect(layer!.x + layer!.width).toBeLessThan(1080)
  expect(layer!.y + layer!.height).toBeLessThan(1920)
})
