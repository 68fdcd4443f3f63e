import { isRecord } from '../../model/equality.ts'
import type { ProjectFileEntry, ProjectManifest } from '../../model/records.ts'
import { getManifestStore, manifestPlace } from '../projectFolder/project/manifestStore.ts'
import { withProjectPathLock } from '../projectFolder/project/projectPathLock.ts'
import { UnreadableFileError } from '../projectFolder/project/swatchesFile.ts'
import { readRecord } from '../projectFolder/storage/readRecord.ts'
import { storageKey } from '../projectFolder/storage/scopeBackend.ts'
import { packVersionStamp, type CatalogPack } from './catalogClient.ts'
import { packProjectId, type PackFolder } from './packFolder.ts'

/** Where a project came from. */
export interface PackOrigin {
  source: 'vty'
  packSlug: string
  downloadedAt: string
  originVersion: string | null
}

export const manifestOf = ({ storage }: PackFolder) => getManifestStore(manifestPlace(storage))

/** In texts and keys at any depth; but files keep their names, as they do on the disk. */
function replaceText(value: unknown, from: string, to: string): unknown {
  if (typeof value === 'string') return value.replaceAll(from, to)
  if (Array.isArray(value)) return value.map((entry) => replaceText(entry, from, to))
  if (!isRecord(value)) return value
  const replaced = ([key, entry]: [string, unknown]) =>
    key === 'filename' ? [key, entry] : [key.replaceAll(from, to), replaceText(entry, from, to)]
  return Object.fromEntries(Object.entries(value).map(replaced))
}

/** A copy with the id that the author's project has would be taken for it. */
function withLocalId(manifest: ProjectManifest, id: string): ProjectManifest {
  const former = manifest.id
  if (former === id) return manifest
  if (typeof former !== 'string' || !former) return { ...manifest, id }
  const { name, sourceProjectId = former, packOrigin } = manifest
  return { ...(replaceText(manifest, former, id) as ProjectManifest), id, name, sourceProjectId, packOrigin }
}

/** What lies in `files/` and the new version doesn't list. */
async function findUserFiles(folder: PackFolder, fresh: ProjectManifest): Promise<Omit<ProjectFileEntry, 'order'>[]> {
  const { storage } = folder
  const listed = (await manifestOf(folder).read())?.files ?? []
  const inFolder = ((await storage.listDirectory?.('files')) ?? []).map(({ name }) => name)
  const names = new Set([
    ...listed.map(({ filename }) => filename),
    ...inFolder.filter((name) => /^[^.].*\.hesk$/.test(name)),
  ])
  const found = []
  for (const filename of names) {
    if (fresh.files.some((entry) => entry.filename === filename)) continue
    const entry = listed.find((one) => one.filename === filename)
    const file = await readRecord<{ type?: ProjectFileEntry['type'] }>(storage, `files/${filename}`)
    if (entry && file.state !== 'missing') found.push(entry)
    else if (file.state === 'ok') found.push({ filename, type: file.value.type ?? 'design' })
  }
  return found
}

/** The new version's manifest, with the person's own files, name and origin kept. */
async function mergeUserFilesIntoManifest(folder: PackFolder, fresh: ProjectManifest): Promise<void> {
  const own = (await findUserFiles(folder, fresh)).map((entry, index): ProjectFileEntry => ({
    order: fresh.files.length + index,
    ...entry,
    origin: 'user',
  }))
  await manifestOf(folder).change(({ packOrigin, packNameOverride, name }) => ({
    ...fresh,
    files: [...fresh.files, ...own],
    packOrigin,
    ...(packNameOverride === true && { packNameOverride, name }),
  }))
}

/** Gives the folder's manifest its own id. The published one is taken where there is none, and with `force`. */
export async function healPackManifestId(
  folder: PackFolder,
  published: ProjectManifest | null,
  { force = false }: { force?: boolean | undefined } = {},
): Promise<void> {
  const [store, id] = [manifestOf(folder), packProjectId(folder.localSlug)]
  const local = await store.read()
  if (published && !local) await store.save(null, withLocalId(published, id))
  else if (published && force) await mergeUserFilesIntoManifest(folder, withLocalId(published, id))
  else if (local && local.id !== id) await store.change((manifest) => withLocalId(manifest, id))
}

/** Once: a project never changes where it came from, only which version of that it holds. */
export async function stampPackOrigin(
  folder: PackFolder,
  packSlug: string,
  pack: CatalogPack | undefined,
  { isUpdate = false } = {},
): Promise<void> {
  const store = manifestOf(folder)
  const manifest = await store.read()
  const former = manifest?.['packOrigin'] as PackOrigin | undefined
  if (!manifest || (former && !isUpdate)) return
  const first = former ?? { source: 'vty', packSlug, downloadedAt: new Date().toISOString() }
  await store.change((fresh) => ({ ...fresh, packOrigin: { ...first, originVersion: packVersionStamp(pack) ?? null } }))
}

/** Adds a published list of media or swatches to the folder's own: the person's entries stay, or their slides would be empty. */
export function mergePackList(
  { storage }: PackFolder,
  { path, key, force }: { path: string; key: 'assets' | 'swatches'; force: boolean | undefined },
  published: Record<string, unknown> | null,
): Promise<void> {
  return withProjectPathLock(storageKey(storage, ''), async () => {
    if (!published) return
    const local = await readRecord<Record<string, unknown>>(storage, path)
    if (local.state === 'unreadable') throw new UnreadableFileError(path)
    if (local.state === 'missing') return storage.writeJSON(path, published)
    const [own, theirs] = [local.value[key], published[key]]
    if (!isRecord(theirs) || !isRecord(own)) return
    if (!force && Object.keys(theirs).every((name) => name in own)) return
    await storage.writeJSON(path, { ...local.value, [key]: force ? { ...own, ...theirs } : { ...theirs, ...own } })
  })
}
