import { once } from 'node:events'
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { createServer, type AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { programFolder } from '../launch.ts'
import { listInstalledModules } from './installedModules.ts'
import { ModuleHostService } from './ModuleHostService.ts'
import { encodeOscMessage } from './oscMessage.ts'

vi.stubEnv('HESK_MODULE_FOLDERS', join(programFolder, 'tests/services/echoModule'))
vi.stubEnv('HESK_SOME_KEY', 'not for modules')
const patiently = { timeout: 40_000 }

async function setUp() {
  const folder = await mkdtemp(join(tmpdir(), 'modules-'))
  const secrets: Record<string, unknown> = {}
  const desk = createServer((socket) =>
    socket.on('data', (text) => socket.end(`got ${String(text)}`)).on('error', () => {}),
  )
  await once(desk.listen(0, '127.0.0.1'), 'listening')
  const services: ModuleHostService[] = []
  onTestFinished(async () => {
    for (const service of services) await service.shutdown()
    desk.close()
    await rm(folder, { recursive: true })
  })
  const start = () => {
    const service = new ModuleHostService({
      configDir: () => folder,
      secrets: { unlocked: async () => {}, read: () => secrets, change: (key, value) => void (secrets[key] = value) },
      listModules: () => listInstalledModules({ programFolder, isDev: true, isTest: false }),
      onAdded: () => {},
      onUpdated: () => {},
      onRemoved: () => {},
    })
    services.push(service)
    const entry = async () => (await service.listInstances())[0]!
    const until = (wanted: object) => expect.poll(entry, patiently).toMatchObject(wanted)
    const send = (text: string) => vi.waitFor(() => service.executeAction('desk', 'send', { text }))
    const ownProcess = async () =>
      JSON.parse((await entry()).variableValues['process'] as string) as { id: number; names: string[] }
    return { service, entry, until, send, ownProcess }
  }
  return { folder, start, port: (desk.address() as AddressInfo).port }
}

it('runs a module, again after a restart, and keeps its password out of the workspace', async () => {
  const { folder, start, port } = await setUp()
  const first = start()
  await first.service.addInstance({ instanceId: 'desk', moduleId: 'echo', label: 'Desk' })
  await vi.waitFor(
    () => expect(first.service.executeAction('desk', 'send', { text: 'x' })).rejects.toThrow('ECONNREFUSED'),
    patiently,
  )
  await first.service.updateConfig('desk', { config: { port }, secrets: { password: 'sesame ' } })
  await first.send('one')
  await first.send('$(Desk:answer)')
  await first.until({ variableValues: { answer: 'got sesame got sesame one' }, feedbackValues: { answered: true } })
  const { id, names } = await first.ownProcess()
  expect(names).not.toContain('HESK_SOME_KEY')
  const told = JSON.stringify([
    await readFile(join(folder, 'desk.json'), 'utf8'),
    (await first.entry()).config,
    (await first.entry()).definitions,
  ])
  expect(told).not.toMatch(/sesame|isVisible/)
  await first.service.shutdown()
  expect(() => process.kill(id, 0)).toThrow('ESRCH')

  const second = start()
  await second.send('two')
  await second.until({ variableValues: { answer: 'got sesame two' } })
  process.kill((await second.ownProcess()).id, 'SIGKILL')
  await second.until({ status: 'error', statusMessage: 'The module stopped (SIGKILL).' })
  await second.service.updateConfig('desk', { enabled: true })
  await second.send('three')
  process.kill((await second.ownProcess()).id, 'SIGKILL')
  await second.until({ status: 'error' })
  await second.until({ variableValues: { process: expect.any(String) } })
  await second.service.removeInstance('desk')
  expect(await readdir(folder)).toEqual([])
}, 120_000)

it('takes no path for a name, and no folder outside development', async () => {
  const { service } = (await setUp()).start()
  await expect(service.addInstance({ instanceId: '../desk', moduleId: 'echo' })).rejects.toThrow('no free name')
  expect(await listInstalledModules({ programFolder, isDev: false, isTest: false })).toEqual([])
})

it('writes a message for a desk in whole words of four bytes', () =>
  expect(encodeOscMessage('/cue', [{ type: 'i', value: 7 }, 'go', 1]).toString('hex')).toBe(
    '2f63756500000000' + '2c69736600000000' + '00000007' + '676f0000' + '3f800000',
  ))
