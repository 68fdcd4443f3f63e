import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { desktopApi } from '../../bridge/contract.ts'
import { listMembers } from '../../bridge/members.ts'
import type { ProjectManifest } from '../../src/model/records.ts'
import { emptyFolder, start } from './driver/index.ts'

/** Runs in the page. Answers what it found, and every member that it used. */
async function useFiles(home: string) {
  const used = new Set<string>()
  const note = <Part extends object>(part: Part, path: string): Part =>
    // The bridge is frozen: a proxy of it could answer nothing but its own parts.
    new Proxy({} as Part, {
      get(_empty, name: string) {
        const value = Reflect.get(part, name) as unknown
        if (typeof value === 'object' && value) return note(value, `${path}${name}.`)
        used.add(path + name)
        return value
      },
    })
  const api = note(globalThis.desktopAPI!, '')
  const { project, heskfile, asset, preview, settings, fs, libraryWatcher, sharedProjects } = api
  const refusal = (work: Promise<unknown>) =>
    work.then(
      () => 'done',
      (error: Error) => error.message,
    )
  const text = (bytes: Uint8Array | null) => bytes && new TextDecoder().decode(bytes)
  const bytes = new TextEncoder().encode('picture')
  const events: string[] = []
  const ends = [
    fs.onChanged(({ filename }) => events.push(`changed ${filename}`)),
    libraryWatcher.onEvent(({ kind }) => events.push(kind)),
    sharedProjects.onAvailability(() => {}),
  ]

  const documents = await api.getDocumentsPath()
  const folder = await project.create(documents, 'Sunday')
  await project.writeManifest(folder, { id: 'p', name: 'Sunday' } as ProjectManifest)
  const song = `${folder}/files/Song.hesk`
  const write = (name: string) => heskfile.write(song, { name })
  await write('old')
  await fs.watch(folder)
  await libraryWatcher.start({ rootId: 'r', path: documents })
  const watched = await libraryWatcher.watchedRoots()
  await write('new')
  const [version] = await heskfile.listVersions(song)
  await heskfile.restoreVersion(song, version!.id)
  const restored = await heskfile.read(song)
  const snapshot = await heskfile.snapshot(song)
  await heskfile.rename(song, `${folder}/files/Hymn.hesk`)
  const files = await project.listFiles(folder)
  await heskfile.delete(`${folder}/files/Hymn.hesk`)
  await heskfile.purgeVersions(`${folder}/files/Hymn.hesk`)

  await asset.importBuffer(folder, 'a.png', bytes)
  await asset.import(`${folder}/assets/a.png`, folder)
  const shown = await fetch(asset.toProtocolUrl(`${folder}/assets/a.png`)).then((answer) => answer.status)
  await preview.write(folder, 'files/a.webp', bytes)
  await preview.writeIndex(folder, 'index.json', '{}')
  await settings.write(folder, 'a.json', { a: 1 })

  const at = (name: string) => `${documents}/${name}`
  await fs.mkdir(at('loose'))
  await fs.writeFile(at('loose/a'), bytes)
  await fs.copyFile(at('loose/a'), at('loose/b'))
  await fs.moveFile(at('loose/b'), at('loose/c'))
  await fs.copyDirectory(at('loose'), at('copy'))
  await fs.rename(at('copy'), at('renamed'))
  await fs.deleteFile(at('loose/c'))
  const listed = (await fs.readdir(at('renamed'))).map(({ name }) => name).sort()
  await fs.rmdir(at('renamed'))
  const outside = await refusal(fs.writeFile('/etc/hesk', bytes))
  await fs.addAllowedPath(`${home}/Shared`)
  const registered = await sharedProjects.register(`${home}/Shared/Church`)
  const { id } = (await sharedProjects.list()).projects[0]!
  const results = {
    manifest: await project.readManifest(folder),
    scan: (await project.scanOnlineOnly(folder)).onlineOnly,
    watched,
    restored,
    snapshot,
    files,
    shown,
    media: [
      await asset.list(folder),
      await asset.exists(folder, 'a.png'),
      text(await asset.readAsBlob(`${folder}/assets/a.png`)),
    ],
    previews: [text(await preview.read(folder, 'files/a.webp')), await preview.list(folder, 'files')],
    settings: await settings.read(folder, 'a.json'),
    loose: [listed, await fs.exists(at('renamed')), (await fs.stat(at('loose/a'))).size],
    dropped: text(await fs.readDroppedFile(at('loose/a'))),
    read: text(await fs.readFile(at('loose/a'))),
    digest: (await fs.sha256File(at('loose/a')))?.size,
    real: await fs.realPath(at('loose/../loose/a')),
    outside,
    registered: registered.ok,
    label: (await sharedProjects.setLabel(id, 'Church')).ok,
    reconnected: (await sharedProjects.reconnect(id, `${home}/Shared/Church`)).ok,
    kept: (await sharedProjects.refresh()).projects.length,
    revalidated: (await sharedProjects.revalidate(documents)).changed,
    forgotten: (await sharedProjects.forget(id)).state.projects,
    group: (await sharedProjects.registerFolder(`${home}/Shared`)).ok,
    groupForgotten: (await sharedProjects.forgetGroup(`${home}/Shared`)).removed.length,
  }
  await preview.delete(folder, 'files')
  // The watcher tells only of files that come after its first look around, whenever that ends.
  for (
    let wait = 0;
    wait < 200 && !(events.includes('add') && events.some((one) => one.startsWith('changed')));
    wait++
  ) {
    await fs.writeFile(`${folder}/late ${wait}.txt`, bytes)
    await new Promise((done) => setTimeout(done, 500))
  }
  await fs.unwatch(folder)
  await libraryWatcher.stop({ rootId: 'r' })
  for (const end of ends) end()
  return { results, used: Array.from(used), events }
}

test('the page keeps projects, media and settings on the disk, and gets no further than it may', async () => {
  const home = emptyFolder()
  mkdirSync(join(home, 'Documents'))
  mkdirSync(join(home, 'Shared/Church'), { recursive: true })
  writeFileSync(join(home, 'Shared/Church/project.hesk'), '{"type":"project","id":"c","name":"Church"}')
  const program = await start({ home })
  const { results, used, events } = await program.run<Awaited<ReturnType<typeof useFiles>>>(
    `(${useFiles.toString()})(${JSON.stringify(home)})`,
  )
  expect(results).toEqual({
    manifest: { id: 'p', name: 'Sunday' },
    scan: 0,
    watched: expect.arrayContaining(['r']),
    restored: { name: 'old' },
    snapshot: true,
    files: ['Hymn.hesk'],
    shown: 200,
    media: [['a.png'], true, 'picture'],
    previews: ['picture', ['files/a.webp']],
    settings: { a: 1 },
    loose: [['a', 'c'], false, 7],
    dropped: 'picture',
    read: 'picture',
    digest: 7,
    real: join(home, 'Documents/loose/a'),
    outside: 'Access denied: path is outside allowed directories',
    registered: true,
    label: true,
    reconnected: true,
    kept: 1,
    revalidated: [],
    forgotten: [],
    group: true,
    groupForgotten: 1,
  })
  expect(events).toEqual(expect.arrayContaining(['add', expect.stringMatching(/^changed /)]))
  const areas = /^(project|heskfile|asset|preview|settings|fs|libraryWatcher|sharedProjects)\./
  const members = listMembers(desktopApi).map(({ path }) => path)
  expect(members.filter((path) => areas.test(path) && !used.includes(path))).toEqual([])
})
