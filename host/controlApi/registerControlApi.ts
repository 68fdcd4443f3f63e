import type { ControlCommand } from '../../bridge/areas/media.ts'
import { desktopApi } from '../../bridge/contract.ts'
import { isRecord } from '../../src/model/equality.ts'
import type { Host } from '../host.ts'
import { sendIfAlive } from '../ipc/router.ts'
import { ApiError, createLocalApi, type ApiRequest } from '../net/localApi.ts'

const defaultPort = 45_730
type Body = Record<string, unknown>

function textIn(body: Body, name: string, shownAs = name): string {
  const value = body[name]
  if (typeof value !== 'string' || !value) throw new ApiError(400, `${shownAs} is required.`)
  return value
}
function sceneRefIn({ sceneRef }: Body) {
  if (!isRecord(sceneRef)) throw new ApiError(400, 'sceneRef must be an object with projectId, fileId and slideId.')
  const part = (name: string) => textIn(sceneRef, name, `sceneRef.${name}`)
  return { projectId: part('projectId'), fileId: part('fileId'), slideId: part('slideId') }
}

const commands: Record<ControlCommand['kind'], (body: Body) => ControlCommand> = {
  take: (body) => ({
    kind: 'take',
    busId: textIn(body, 'busId'),
    ...(body['sceneRef'] !== undefined && { sceneRef: sceneRefIn(body) }),
  }),
  preview: (body) => ({ kind: 'preview', busId: textIn(body, 'busId'), sceneRef: sceneRefIn(body) }),
  arm: (body) => ({ kind: 'arm', destinationId: textIn(body, 'destinationId') }),
  disarm: (body) => ({ kind: 'disarm', destinationId: textIn(body, 'destinationId') }),
}

/** Lets other programs on this machine take and preview scenes, and turn outputs on and off. The console does the work. */
export function registerControlApi(host: Host): void {
  const { controlApi } = desktopApi
  const route = (read: (body: Body) => ControlCommand) => async (request: ApiRequest) => {
    const command = read(await request.readJson())
    const win = host.mainWindow()
    if (!win || !sendIfAlive(win, controlApi.onCommand, command)) throw new ApiError(503, 'The editor is not open.')
    return { body: { ok: true } }
  }
  const routes = Object.entries(commands).map(([kind, read]) => [`POST /control/${kind}`, route(read)] as const)
  const server = createLocalApi('controlApi', defaultPort, Object.fromEntries(routes))
  host.router.handle(controlApi.status, server.status)
  host.router.handle(controlApi.start, (_from, port) => server.start(port))
  host.router.handle(controlApi.stop, () => server.stop())
  host.atShutdown('module host', () => server.stop())
}
