import { desktopApi } from '../../bridge/contract.ts'
import type { Host } from '../host.ts'
import { ApiError, createLocalApi, type ApiAnswer } from '../net/localApi.ts'
import { parseRenderRequest } from './renderRequest.ts'
import { createRenderWindow } from './renderWindow.ts'

const defaultPort = 45_720
interface Rendered {
  bytes: Uint8Array
  contentType: string
  [field: string]: unknown
}

/** A picture for whoever asks for one; others get it inside the report of how it was made. */
function answerFor({ bytes, ...report }: Rendered, accept: string): ApiAnswer {
  if (/\bimage\//.test(accept)) return { contentType: report.contentType, body: bytes }
  return { body: { ...report, image: Buffer.from(bytes).toString('base64') } }
}

/** Lets other programs on this machine fill in a design and get it as a picture. */
export function registerRenderApi(host: Host): void {
  const { renderApi } = desktopApi
  const window = createRenderWindow(host)
  const server = createLocalApi('renderApi', defaultPort, {
    async 'GET /v1/fields'({ query }) {
      const file = query.get('file')
      if (!file) throw new ApiError(400, 'file is required.')
      const fields = await window.run('fields', { file }).catch((error: Error) => {
        throw new ApiError(404, error.message)
      })
      return { body: { file, fields } }
    },
    async 'POST /v1/render'({ accept, readJson }) {
      const request = parseRenderRequest(await readJson())
      return answerFor((await window.run('render', request)) as Rendered, accept)
    },
  })
  const status = () => ({ ...server.status(), renderWindowUp: window.isUp() })
  const stop = async () => {
    await server.stop()
    await window.close()
    return status()
  }
  host.router.handle(renderApi.status, status)
  host.router.handle(renderApi.start, async (_from, port) => {
    await server.start(port)
    return status()
  })
  host.router.handle(renderApi.stop, stop)
  host.atShutdown('window', stop)
}
