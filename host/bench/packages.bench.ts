import { mkdirSync, statSync, truncateSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { importHeskProject, saveHeskFile } from '../../src/services/projectFolder/packages/projectPackage.ts'
import { DesktopStorageBackend } from '../../src/services/projectFolder/storage/desktopStorageBackend.ts'
import { sha256File } from '../files/sha256File.ts'
import { startInTestFolder } from '../files/testFolders.ts'
import { registerArchiveHandlers } from '../ipc/archiveHandlers.ts'
import { registerFsHandlers } from '../ipc/fsHandlers.ts'
import { MemoryShell } from '../shell/memoryShell.ts'
import { measure } from './measure.ts'

/** Run with `tsx`. The film is longer than plain ZIP fields can say. */
const SIZE = 4.5 * 1024 ** 3
const host = startInTestFolder()
registerFsHandlers(host)
registerArchiveHandlers({ ...host, shell: new MemoryShell() })
Object.assign(globalThis, { desktopAPI: { ...host.page, isDesktopHost: true } })

try {
  const project = host.at('home/Show')
  const film = 'assets/film.mp4'
  mkdirSync(join(project, 'assets'), { recursive: true })
  writeFileSync(join(project, 'project.hesk'), '{"id":"p","name":"Show"}')
  writeFileSync(join(project, film), 'film')
  truncateSync(join(project, film), SIZE)

  const archive = host.at('home/Show.heskproject')
  const disk = new DesktopStorageBackend('')
  await measure('pack a project of 4.5 GB', SIZE, () => saveHeskFile(project, disk, archive))
  if (statSync(archive).size < SIZE) throw new Error('The package is smaller than its film')
  const destination = { kind: 'workspace' as const, workspaceRoot: host.at('home/w') }
  let copy = ''
  await measure('import it', SIZE, async () => {
    copy = (await importHeskProject({ archive, archiveName: 'Show.heskproject', destination })).projectPath
  })
  const [before, after] = [await sha256File(join(project, film)), await sha256File(join(copy, film))]
  if (before.hex !== after.hex) throw new Error('The film came out changed')
} finally {
  await host.end()
}
