import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import sharp from 'sharp'
import { onTestFinished } from 'vitest'

/** A ProPresenter on this machine with one library. What else it is asked gets an empty answer, as a trigger does. */
export async function startProPresenter(
  presentations: { uuid: string; name: string; path: string }[],
  more: object = {},
) {
  const picture = await sharp({ create: { width: 160, height: 90, channels: 3, background: '#36a' } })
    .png()
    .toBuffer()
  const answers: Record<string, unknown> = {
    '/version': { host_description: 'ProPresenter 7.16', api_version: 'v1' },
    '/v1/libraries': [{ uuid: 'L1', name: 'Songs' }],
    '/v1/library/L1': { items: presentations.map(({ uuid, name }) => ({ uuid, name })) },
    ...Object.fromEntries(
      presentations.map(({ uuid, path }) => [
        `/v1/presentation/${uuid}`,
        { presentation: { presentation_path: path } },
      ]),
    ),
    ...more,
  }
  const asked: string[] = []
  const listeners: ServerResponse[] = []
  const server = createServer(({ url = '' }, response) => {
    asked.push(url)
    if (url.includes('chunked')) return void listeners.push(response)
    const [, uuid, index] = /^\/v1\/presentation\/(.+)\/(\d+)\/trigger/.exec(url) ?? []
    const status = JSON.stringify({
      presentation_index: { index: Number(index), presentation_id: { uuid, name: uuid } },
    })
    if (uuid) for (const listener of listeners) listener.write(`${status}\r\n\r\n`)
    response.end(url.includes('/thumbnail') ? picture : JSON.stringify(answers[url]))
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => server.close().closeAllConnections())
  return { asked, port: (server.address() as AddressInfo).port }
}
