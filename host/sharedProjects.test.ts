import { spawn, type ChildProcess } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { SharedProjectsState } from '../bridge/areas/files.ts'
import { startInTestFolder } from './files/testFolders.ts'
import { registerHostStateHandlers } from './ipc/hostStateHandlers.ts'
import { registerSharedProjectHandlers } from './ipc/sharedProjectHandlers.ts'
import { startOwnProcess } from './ownProcess.ts'
import { ProbeProcess, type ProbeRequest } from './probeProcess.ts'
import { SharedProjectProbes } from './sharedProjectProbes.ts'
import { SharedProjectRegistry } from './sharedProjects.ts'

let host: ReturnType<typeof startInTestFolder>
const makeProject = (...names: string[]) => {
  mkdirSync(host.at(...names), { recursive: true })
  writeFileSync(host.at(...names, 'project.hesk'), '{}')
  return host.at(...names)
}
const registryFile = () => host.at('data/sharedProjects.json')

beforeEach(async () => {
  host = startInTestFolder()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  await host.files.workspaceRoot.setWorkspaceRootMain(makeProject('ws/Projects/own').replace('/Projects/own', ''))
  registerSharedProjectHandlers(host)
  registerHostStateHandlers(host)
})
afterEach(async () => {
  await host.end()
  vi.restoreAllMocks()
})

it('registers a folder of projects, and forgets it with its rights', async () => {
  const { sharedProjects } = host.page
  const { allowedPaths } = host.files
  const pushed = vi.fn()
  sharedProjects.onAvailability(pushed)
  const known = makeProject('nas/C')
  for (const name of ['.git', 'A', 'B']) mkdirSync(host.at('nas', name))
  writeFileSync(host.at('nas/notes.txt'), '')
  makeProject('nas/A')
  expect(await sharedProjects.register(known)).toMatchObject({
    ok: true,
    project: { path: known, label: 'nas/C', readOnly: false },
    state: { availability: {}, registryLost: false },
  })
  const folder = await sharedProjects.registerFolder(host.at('nas'))
  expect(folder).toMatchObject({
    ok: true,
    parentFolder: host.at('nas'),
    registered: [{ path: host.at('nas/A'), parentFolder: host.at('nas') }],
    skipped: [{ path: known, reason: 'That folder overlaps the shared project "nas/C".' }],
  })
  expect(allowedPaths.isPathAllowed(host.at('nas/A/files/a.hesk'))).toBe(true)
  const { removed, state } = await sharedProjects.forgetGroup(host.at('nas'))
  expect([removed.length, state.projects.length]).toEqual([1, 1])
  expect(await sharedProjects.forget(state.projects[0]!.id)).toMatchObject({ ok: true, state: { projects: [] } })
  expect(readFileSync(host.at('data/allowed-paths.json'), 'utf8')).toBe(JSON.stringify([host.at('nas')], null, 2))
  await vi.waitFor(() => expect(pushed).toHaveBeenCalled())
})

it('registers a folder once, however often it is asked at the same time', async () => {
  const path = makeProject('nas/A')
  const answers = await Promise.all([1, 2, 3].map(() => host.page.sharedProjects.register(path)))
  expect(answers.filter(({ ok }) => ok)).toHaveLength(1)
})

it('refuses overlaps with the workspace, and pauses what a new workspace swallows', async () => {
  const { sharedProjects } = host.page
  const code = async (path: string) => {
    const answer = await sharedProjects.register(path)
    return answer.ok || answer.code
  }
  expect([await code(host.at('ws/Projects/own')), await code(host.at()), await code(host.at('gone'))]).toEqual([
    'inside-workspace',
    'contains-workspace',
    'missing',
  ])
  const answer = await sharedProjects.register(makeProject('nas/A'))
  if (!answer.ok) throw new Error(answer.reason)
  const { id } = answer.project
  const pushed = vi.fn<(state: SharedProjectsState) => void>()
  sharedProjects.onAvailability(pushed)
  await host.page.workspace.setRoot(host.at('nas'))
  expect(pushed.mock.lastCall?.[0].projects).toMatchObject([{ id, disabledReason: 'inside-workspace' }])
  expect(host.files.sharedProjectProbes.currentAvailableSharedRoots()).toEqual([])
  expect((await sharedProjects.revalidate(host.at('ws'))).changed[0]).not.toHaveProperty('disabledReason')

  expect(await sharedProjects.reconnect('none', host.at('nas'))).toMatchObject({ ok: false, code: 'not-found' })
  const moved = await sharedProjects.reconnect(id, makeProject('nas2/A'))
  expect(moved).toMatchObject({ ok: true, project: { id, path: host.at('nas2/A'), label: 'nas/A' } })
  await sharedProjects.setLabel(id, ' Easter ')
  expect((await sharedProjects.list()).projects[0]!.label).toBe('Easter')
  await sharedProjects.setLabel(id, '  ')
  expect((await sharedProjects.list()).projects[0]!.label).toBe('nas2/A')
})

it('comes back from the backup, and says so when both files are lost', async () => {
  await host.page.sharedProjects.register(makeProject('nas/A'))
  const open = () =>
    new SharedProjectRegistry({ userDataFolder: host.at('data'), getWorkspaceRoot: () => host.at('ws') })
  writeFileSync(registryFile(), '[{"id"')
  expect(open().state()).toMatchObject({ projects: [{ path: host.at('nas/A') }], registryLost: false })
  writeFileSync(`${registryFile()}.bak`, '')
  const lost = open()
  expect(lost.state()).toMatchObject({ projects: [], registryLost: true })
  await lost.registerSharedProject(host.at('nas/A'))
  expect(readFileSync(`${registryFile()}.damaged`, 'utf8')).toBe('[{"id"')
  expect(open().state()).toMatchObject({ projects: [{ label: 'nas/A' }], registryLost: false })
  writeFileSync(registryFile(), JSON.stringify([{ id: 'x' }, { id: 'y', path: '/shows/Easter' }, 7]))
  expect(open().all()).toMatchObject([{ id: 'y', label: 'shows/Easter', lastSeenAt: 0 }])
})

it('asks a process of its own, gives up on one that hangs and starts another', async () => {
  const started: ChildProcess[] = []
  const probes = new ProbeProcess((threads) => {
    const child = startOwnProcess('sharedProjectAvailabilityWorker', { threads })
    started.push(child)
    return child
  })
  const roots = ['home', 'gone', 'file'].map((id) => ({ id, path: host.at(id) }))
  writeFileSync(host.at('file'), '')
  const expected = { home: true, gone: false, file: false }
  for (const kind of ['availability', 'writability'] as const)
    expect(Object.fromEntries(await probes.postProbeRequest(kind, roots, 10_000))).toEqual(expected)
  started[0]!.kill('SIGSTOP')
  const none = { home: false, gone: false, file: false }
  expect(Object.fromEntries(await probes.postProbeRequest('availability', roots, 100))).toEqual(none)
  expect(Object.fromEntries(await probes.postProbeRequest('availability', roots, 10_000))).toEqual(expected)
  expect([started.length, started[0]!.signalCode ?? 'SIGKILL']).toEqual([2, 'SIGKILL'])
  probes.end()
})

it('hears the answers that came while the host was too busy to read them', async () => {
  const child = new EventEmitter()
  const send = ({ requestId }: ProbeRequest) => {
    setTimeout(() => child.emit('message', { requestId, id: 'a', available: true }), 25)
    for (const end = performance.now() + 60; performance.now() < end;);
  }
  const probes = new ProbeProcess(() => {
    setImmediate(() => child.emit('message', 'started'))
    return Object.assign(child, { send, kill: () => true }) as unknown as ChildProcess
  })
  expect(await probes.postProbeRequest('availability', [{ id: 'a', path: '/' }], 20)).toEqual(new Map([['a', true]]))
})

it('takes every folder for reachable when the process can not start', async () => {
  const broken = new ProbeProcess(() =>
    spawn(process.execPath, ['-e', '0'], { stdio: ['ignore', 'ignore', 'ignore', 'ipc'] }),
  )
  expect(await broken.postProbeRequest('availability', [{ id: 'a', path: '/gone' }])).toEqual(new Map([['a', true]]))
})

it('marks folders that went away, and serves nothing from them until they are back', async () => {
  const registry = new SharedProjectRegistry({
    userDataFolder: host.at('data2'),
    getWorkspaceRoot: () => host.at('ws'),
  })
  const answers: { availability: boolean; writability?: boolean } = { availability: true, writability: true }
  const asked: string[] = []
  const probes = new SharedProjectProbes(registry, {
    async postProbeRequest(kind, roots) {
      asked.push(kind)
      const answer = answers[kind]
      return new Map(answer === undefined ? [] : roots.map(({ id }) => [id, answer]))
    },
    end() {},
  })
  await probes.refreshAvailability()
  expect([asked, existsSync(host.at('data2/sharedProjects.json'))]).toEqual([[], false])
  const path = makeProject('nas/A')
  await registry.registerSharedProject(path)
  answers.writability = false
  await probes.refreshWritability()
  expect(registry.all()[0]!.readOnly).toBe(true)
  // A slow drive that gave no answer in time keeps what was known of it.
  answers.writability = undefined
  await probes.refreshWritability()
  expect(registry.all()[0]!.readOnly).toBe(true)
  answers.writability = true
  await probes.refreshWritability()
  answers.writability = undefined
  await probes.refreshWritability()
  expect(registry.all()[0]!.readOnly).toBe(false)
  answers.availability = false
  await probes.refreshAvailability()
  await probes.refreshWritability()
  expect(asked).toEqual([...Array.from({ length: 4 }, () => 'writability'), 'availability'])
  expect([probes.currentAvailableSharedRoots(), probes.currentUnavailableSharedRoots()]).toEqual([[], [path]])
  answers.availability = true
  await probes.refreshAvailability()
  expect(probes.currentAvailableSharedRoots()).toEqual([path])
})
