import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { startConsole } from '../consoleFixture.ts'
import { consolePorts } from '../ports.ts'
import { ovcConfirmPublicPreflight, ovcRequestGoLive } from './destinations.ts'
import { changeWorkspace } from './workspace.ts'

afterEach(() => vi.unstubAllGlobals())

it('says at once that the service is not recorded, when its disk is missing', async () => {
  startConsole()
  const startRecord = async () => {
    throw new Error('no such folder')
  }
  Object.assign(globalThis.desktopAPI!, { getDocumentsPath: async () => '/home' })
  Object.assign(globalThis.desktopAPI!.orvanePopout, { startRecord, stopRecord: async () => ({}) })
  const recording = { id: 'take', kind: 'record' as const, label: 'Service', status: 'not-armed' as const, opts: {} }
  changeWorkspace(({ destinations }) => ({ destinations: [...destinations, recording] }))
  const { isLive } = consolePorts.audience
  consolePorts.audience.isLive = () => true
  onTestFinished(() => void (consolePorts.audience.isLive = isLive))
  const told: string[] = []
  onTestFinished(toastService.subscribe(({ message }) => told.push(message)))
  ovcRequestGoLive()
  await ovcConfirmPublicPreflight()
  expect(useEditorStore.getState().ovcWorkspace!.destinations.at(-1)!.status).toBe('error')
  expect(told).toEqual(['"Service" is not recording: no such folder'])
})
