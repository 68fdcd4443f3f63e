import { hasHost } from '../../app/hasHost.ts'
import { readSettingsFile, settingsPathOf, writeSettingsFile } from '../../app/settingsFiles.ts'
import { onWorkspaceRootChanged } from '../../app/workspaceRoot.ts'
import { isRecord } from '../../../model/equality.ts'
import { generateUuid } from '../../../model/ids.ts'
import { withKeyLock } from '../../projectFolder/project/projectPathLock.ts'
import { UnreadableFileError } from '../../projectFolder/project/swatchesFile.ts'
import { parseRecord } from '../../projectFolder/storage/readRecord.ts'
import { keepWorkingCopy } from './workingCopies.ts'

/** A document that lives at an outside service. */
export interface DocLink {
  id: string
  provider: string
  externalId: string
  title: string
  mimeType?: string
  /** The service's time stamp, as last seen. */
  revision?: string
  lastOpenedAt: number
  /** "ok" when absent. */
  status?: string
  creationThemeId?: string
}
interface DocLinkStore {
  links: DocLink[]
}
export const googleDrive = 'google-drive'
const fileName = 'docLinks.json'
const listeners = new Set<(links: readonly DocLink[]) => void>()
let loaded: Promise<DocLinkStore> | undefined

/** Null for a file that is no list of links. */
async function readStore(): Promise<DocLinkStore | null> {
  const bytes = await readSettingsFile(fileName)
  const store = bytes ? parseRecord<DocLinkStore>(bytes) : { links: [] }
  return Array.isArray(store?.links) ? { ...store, links: store.links.filter(isRecord) } : null
}

async function readUsableStore(): Promise<DocLinkStore> {
  const store = await readStore()
  if (store) return store
  loaded = undefined
  const path = await settingsPathOf(fileName)
  console.warn(`[docLinkStore] docLinks.json at ${path} is malformed — using an empty store without overwriting.`)
  return { links: [] }
}

/** Fails while the file is out of reach; the next call tries again, as it does after a file that was no list. */
function loadDocLinkStore(): Promise<DocLinkStore> {
  return (loaded ??= readUsableStore().catch((error: unknown) => {
    loaded = undefined
    throw error
  }))
}
export const loadDocLinks = async (): Promise<DocLink[]> => (await loadDocLinkStore()).links

export function subscribeDocLinks(listener: (links: readonly DocLink[]) => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
onWorkspaceRootChanged(() => void (loaded = undefined))

const changeLinks = (change: (links: DocLink[]) => DocLink[]): Promise<DocLink[]> =>
  withKeyLock(fileName, async () => {
    // Read anew: another window may have changed it since.
    const store = await (hasHost() ? readStore() : loadDocLinkStore())
    if (!store) throw new UnreadableFileError(await settingsPathOf(fileName))
    const next = { ...store, links: change(store.links) }
    if (JSON.stringify(next) === JSON.stringify(store)) return store.links
    await writeSettingsFile(fileName, next)
    loaded = Promise.resolve(next)
    for (const listener of listeners) listener(next.links)
    return next.links
  })
const changeLink = (id: string, fields: Partial<DocLink>) =>
  changeLinks((links) => links.map((link) => (link.id === id ? { ...link, ...fields } : link)))

export interface DocLinkInput extends Pick<DocLink, 'provider' | 'externalId' | 'title'> {
  mimeType?: string | null | undefined
  revision?: string | null | undefined
  lastOpenedAt?: number
  /** It was just read from its service. */
  verifiedLive?: boolean
}
export async function upsertDocLink(input: DocLinkInput): Promise<DocLink> {
  const { provider, externalId, title, mimeType, revision, lastOpenedAt = Date.now(), verifiedLive } = input
  const isSame = (link: DocLink) => link.provider === provider && link.externalId === externalId
  const fields = { title, ...(mimeType && { mimeType }), ...(revision && { revision }), lastOpenedAt }
  const links = await changeLinks((known) =>
    known.some(isSame)
      ? known.map((link) => (isSame(link) ? { ...link, ...fields, ...(verifiedLive && { status: 'ok' }) } : link))
      : [...known, { id: generateUuid(), provider, externalId, ...fields, status: 'ok' }],
  )
  return links.find(isSame)!
}
export const setDocLinkStatus = (id: string, status: string): Promise<unknown> => changeLink(id, { status })
export const setDocLinkCreationTheme = (id: string, creationThemeId?: string): Promise<unknown> =>
  changeLink(id, { creationThemeId })
export async function removeDocLink(id: string): Promise<void> {
  await changeLinks((links) => links.filter((link) => link.id !== id))
  keepWorkingCopy(id, null)
}
