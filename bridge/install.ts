/** The first import of the root page: everything after it may use `desktopAPI` and `moduleHost`. */
import { keepMenuForText } from './contextMenu.ts'
import { desktopApi, moduleHostApi } from './contract.ts'
import { createLocalParts, reportFootprint } from './desktopApi.ts'
import { buildBridgeObject, createPageClient, type PageLink } from './pageClient.ts'

const page = globalThis as { host?: PageLink }

// Missing in an ordinary browser: pages then take their browser-only roads.
if (page.host) {
  const client = createPageClient(page.host)
  const objects = {
    desktopAPI: buildBridgeObject(desktopApi, client, createLocalParts(client, page.host)),
    moduleHost: buildBridgeObject(moduleHostApi, client),
  }
  for (const [name, value] of Object.entries(objects)) Object.defineProperty(globalThis, name, { value })
  reportFootprint(client)
  keepMenuForText()
}
