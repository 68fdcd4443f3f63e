import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { consolePorts } from '../ports.ts'
import { ctrlClearProp, ctrlTriggerLook, ctrlTriggerMessage, readShowTools } from './showTools.ts'

const answers: Record<string, unknown> = {
  '/v1/props': [{ id: { uuid: 'p', name: 'Logo' }, is_active: true }],
  '/v1/macros': [{ id: { uuid: 'm', name: 'Walk in' }, color: { red: 1, green: 0, blue: 0 } }],
}
let asked: string[]
beforeEach(async () => {
  asked = []
  const server = createServer((request, response) => {
    void text(request).then((body) => {
      asked.push(`${request.method} ${request.url} ${body}`.trim())
      response.writeHead(/look/.test(request.url!) ? 404 : 200).end(JSON.stringify(answers[request.url!]))
    })
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const { port: ppPort } = server.address() as AddressInfo
  useEditorStore.setState({ ctrlBackendType: 'propresenter', ppHost: '127.0.0.1', ppPort })
  return () => server.close().closeAllConnections()
})

it('reads the lists that the program has, though it lacks one', async () => {
  expect(await readShowTools()).toEqual({
    timers: [],
    messages: [],
    props: [{ id: 'p', name: 'Logo', isActive: true }],
    macros: [{ id: 'm', name: 'Walk in', color: { red: 1, green: 0, blue: 0 } }],
  })
})

it('sends only the tokens that were typed, and says when a press was refused', async () => {
  onTestFinished(() => void vi.restoreAllMocks())
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const told = vi.spyOn(toastService, 'error')
  await ctrlTriggerMessage('a/b', { Child: '42' })
  expect(asked).toEqual(['POST /v1/message/a%2Fb/trigger [{"name":"Child","text":{"text":"42"}}]'])
  await ctrlTriggerLook('gone')
  expect(told).toHaveBeenCalledExactlyOnceWith('ProPresenter did not take that.')
})

it('leaves a press to the host whose session this window joined', async () => {
  const submit = vi.spyOn(consolePorts.showControl, 'submitToHost').mockReturnValue(true)
  onTestFinished(() => submit.mockRestore())
  await ctrlClearProp('p')
  expect(submit).toHaveBeenCalledWith('clear_prop', { propId: 'p' })
  expect(asked).toEqual([])
})
