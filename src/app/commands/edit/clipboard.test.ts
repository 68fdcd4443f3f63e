import { expect, it, vi } from 'vitest'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { createShapeLayer } from '../../../layers/factories.ts'
import { pastePicture } from './pastePicture.ts'

vi.mock('./pastePicture.ts', async (original) => ({ ...(await original<object>()), pastePicture: vi.fn() }))

it('pastes the picture that another program copied after the layers, else the layers', async () => {
  let leaveWindow = () => {}
  vi.stubGlobal('addEventListener', (_name: string, listener: () => void) => (leaveWindow = listener))
  let bytes = 'old'
  const item = { types: ['image/png'], getType: async () => new Blob([bytes], { type: 'image/png' }) }
  vi.stubGlobal('navigator', { clipboard: { read: async () => [item] } })
  const { default: commands } = await import('./clipboard.command.ts')
  const { getState, setState } = useEditorStore
  const run = (id: string) => commands.find((one) => one.id === id)!.run({ getState } as never)
  const results = () => [getState().layers.length, vi.mocked(pastePicture).mock.calls.length]

  setState({ layers: [{ ...createShapeLayer(0, 0, 'rect'), id: 'a' }], selectedLayerIds: ['a'] })
  await run('copy')
  await run('paste')
  expect(results()).toEqual([2, 0])
  leaveWindow()
  await run('paste')
  expect(results()).toEqual([3, 0])
  bytes = 'a newer picture'
  await run('paste')
  expect(results()).toEqual([3, 1])
  await run('copy')
  await run('paste')
  expect(results()).toEqual([4, 1])
})
