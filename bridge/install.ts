/** The first import of the root page: everything after it may use `desktopAPI` and `moduleHost`. */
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
  // The browser's own menu would offer to go back, to load the page again or to save it. Texts have one of the editor's.
  addEventListener('contextmenu', (event) => event.preventDefault())
}
