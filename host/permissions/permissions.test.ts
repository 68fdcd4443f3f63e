import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import { expect, it, vi } from 'vitest'
import type { PermissionStatus } from '../../bridge/areas/account.ts'
import { joinPageAndHost } from '../ipc/joinPageAndHost.ts'
import { createSystemPermissions, registerPermissionHandlers } from '../ipc/permissionHandlers.ts'
import { MemoryShell } from '../shell/memoryShell.ts'
import { buildMdnsQuery, sendMdnsProbe } from './mdnsProbe.ts'

function start(platform: NodeJS.Platform, states: Record<string, PermissionStatus> = {}) {
  const joined = joinPageAndHost()
  const shell = new MemoryShell()
  const consent = {
    status: async (kind: string) => states[kind] ?? 'not-determined',
    ask: async (kind: string) => void (states[kind] = 'granted'),
  }
  const host = { ...joined, shell, mainWindow: () => null, leave: async () => true }
  const startAgain = vi.fn()
  registerPermissionHandlers(host, { platform, consent, startAgain })
  const system = createSystemPermissions(host, { platform, consent })
  return { shell, startAgain, system, permissions: joined.page.permissions }
}

it('answers "granted" and does nothing where the system asks nobody', async () => {
  const { permissions, shell, startAgain, system } = start('linux')
  const granted = { microphone: 'granted', camera: 'granted', screen: 'granted' }
  expect(await permissions.getStatus()).toEqual({ platform: 'linux', ...granted })
  expect([await permissions.requestMedia('screen'), await permissions.requestScreen()]).toEqual(['granted', 'granted'])
  await permissions.openSettings('bluetooth')
  await permissions.primeLocalNetwork()
  const failure = new Error('no screens')
  expect(await system.screenPermissionError(failure)).toBe(failure)
  expect(shell.handedOver).toEqual([])
  await permissions.relaunch()
  expect(startAgain).toHaveBeenCalledOnce()
})

it('asks on macOS, and says what helps when the screens stay hidden', async () => {
  const states: Record<string, PermissionStatus> = { screen: 'denied' }
  const { permissions, shell, system } = start('darwin', states)
  expect(await permissions.getStatus()).toMatchObject({ microphone: 'not-determined', screen: 'denied' })
  expect(await permissions.requestMedia('microphone')).toBe('granted')
  await expect(permissions.requestMedia('screen')).rejects.toThrow('Unknown media kind: screen')
  await expect(permissions.openSettings('bluetooth')).rejects.toThrow('Unknown settings pane: bluetooth')
  const denied = await system.screenPermissionError(new Error('no'))
  expect(denied.message).toMatch(/^SCREEN_RECORDING_PERMISSION_DENIED: macOS has not granted/)
  expect(shell.handedOver).toEqual(['x-apple.systempreferences:com.apple.preference.security?Privacy_ScreenCapture'])
  states.screen = 'granted'
  expect(await system.screenPermissionError('no')).toMatchObject({ code: 'SCREEN_RECORDING_PERMISSION_STALE' })
  expect(shell.handedOver).toHaveLength(1)
})

it('asks the network for its services in one packet', async () => {
  const receiver = createSocket('udp4').bind(0, '127.0.0.1')
  await once(receiver, 'listening')
  const received = once(receiver, 'message')
  await sendMdnsProbe({ address: '127.0.0.1', port: receiver.address().port })
  const [packet] = (await received) as [Buffer]
  receiver.close()
  expect(packet).toEqual(buildMdnsQuery())
  const name = '\x09_services\x07_dns-sd\x04_udp\x05local\0'
  expect(packet.toString('latin1')).toBe(`\0\0\0\0\0\x01\0\0\0\0\0\0${name}\0\x0c\0\x01`)
})
