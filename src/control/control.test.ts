import { beforeEach, expect, it, vi } from 'vitest'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { toastService } from '../services/app/toastService.ts'
import { executeButtonAction } from './buttons/buttonActions.ts'
import { ctrlAddButton, ctrlRemoveButton, ctrlUpdateButton, loadControlPages } from './pages/controlPages.ts'

const disk = vi.hoisted(() => ({ text: '' }))
vi.mock('../services/app/settingsFiles.ts', () => ({
  readSettingsFile: async () => new TextEncoder().encode(disk.text),
  writeSettingsFile: async (_name: string, value: object) => void (disk.text = JSON.stringify(value)),
}))
vi.mock('../services/app/workspaceRoot.ts', async (original) => ({
  ...(await original<object>()),
  getWorkspaceRoot: async () => '/w',
}))
const clear = { label: 'Black', action: { type: 'local', localAction: 'clearAll' } }
const told = vi.fn<(text: string) => void>()
beforeEach(() => {
  told.mockClear()
  vi.spyOn(toastService, 'error').mockImplementation(told)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

it('keeps what it does not understand, and every one of several quick changes', async () => {
  const foreign = { id: 'a', label: 'Lights', color: 'red', action: { type: 'companion', bank: 3 } }
  const fileWith = (...buttons: unknown[]) => ({
    version: 7,
    pages: [null, { id: 'desk', type: 'grid', zones: [1] }, { id: 'p', type: 'orvane', rows: 2, buttons }],
  })
  disk.text = JSON.stringify(fileWith(foreign, null, { id: 'b' }))
  await Promise.all([
    ctrlUpdateButton('p', 'a', { label: 'House' }),
    ctrlAddButton('p', clear),
    ctrlRemoveButton('p', 'b'),
  ])
  expect(JSON.parse(disk.text)).toEqual(
    fileWith({ ...foreign, label: 'House' }, null, { id: expect.any(String), ...clear }),
  )
  const { ctrlPages, ctrlActivePageId } = useEditorStore.getState()
  expect([ctrlActivePageId, ctrlPages[1]!.buttons.map(({ label }) => label)]).toEqual(['p', ['House', 'Black']])
})

it.each(['{"pages": [', '{"pages": 3}'])('never replaces the damaged file %s', async (text) => {
  disk.text = text
  expect([await loadControlPages(), await ctrlAddButton('orvane-console', clear)]).toEqual([false, false])
  expect([disk.text, told.mock.calls]).toEqual([text, [['The buttons could not be saved.']]])
})

it.each([
  ['http://desk:8000/go?key=secret', 204, []],
  ['http://desk:8000/go?key=secret', 404, ['desk:8000 did not take that (404).']],
  ['http://desk:8000/go?key=secret', 0, ['desk:8000 did not answer.']],
  ['file:///etc/passwd', 200, ["This button's action is not available here."]],
])('calls %s and tells of the answer %i', async (httpUrl, status, texts) => {
  const probe = vi.fn(async (_url: string) => ({ ok: status >= 200 && status < 300, status }))
  vi.stubGlobal('desktopAPI', { probe })
  await executeButtonAction({ type: 'http', httpUrl })
  expect(told.mock.calls.flat()).toEqual(texts)
  expect(probe.mock.calls.map(([url]) => url)).toEqual(httpUrl.startsWith('http') ? [httpUrl] : [])
})
