import { desktopApi } from '../../bridge/contract.ts'
import { createLocalParts } from '../../bridge/desktopApi.ts'
import { joinParts } from '../../bridge/wire.ts'
import { buildBridgeObject, createPageClient, type PageLink } from '../../bridge/pageClient.ts'
import type { Sender, Win } from '../shell/shell.ts'
import { createRouter } from './router.ts'

/** For tests: a page and a host joined in memory by the bytes that would cross between them. */
export function joinPageAndHost(pathOf?: PageLink['pathOf'], router = createRouter()) {
  let receive = (_data: Uint8Array): void => {}
  const post = (...parts: Uint8Array[]) => (receive(joinParts(parts)), true)
  const win = { destroyed: false, post, postPicture: post } as unknown as Win
  const sender: Sender = { win, frame: 'main', origin: 'http://hesk.localhost' }
  const link: PageLink = {
    send: (data) => void router.receive(sender, data),
    onData: (listener) => (receive = listener),
    pathOf,
  }
  const client = createPageClient(link)
  const locals = createLocalParts(client, link)
  return { router, win, client, page: buildBridgeObject(desktopApi, client, locals) }
}
