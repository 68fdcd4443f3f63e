import { getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'
import { isSafePath } from '../../services/projectFolder/assets/libraryAssets.ts'
import { DesktopStorageBackend } from '../../services/projectFolder/storage/desktopStorageBackend.ts'
import type { StorageBackend } from '../../services/projectFolder/storage/storageBackend.ts'
import { addressOfKey, siteBase } from '../../services/site/siteManifest.ts'
import type { UploadEntry } from '../../services/site/siteStorage.ts'
import { fetchTileBundle, isTileBundle, type TileBundle } from '../../services/site/tileBundle.ts'

const forEver = 'public, max-age=31536000, immutable'
/** These keep their keys when they change. */
const briefly = 'public, max-age=60'
const groups = ['picture', 'bundle', 'renderer', 'page', 'manifest'] as const
const kinds: Record<UploadEntry['group'], Pick<UploadEntry, 'contentType' | 'cacheControl'>> = {
  picture: { contentType: 'image/webp', cacheControl: forEver },
  bundle: { contentType: 'application/json', cacheControl: forEver },
  renderer: { contentType: 'text/javascript; charset=utf-8', cacheControl: forEver },
  page: { contentType: 'text/html; charset=utf-8', cacheControl: briefly },
  manifest: { contentType: 'application/json', cacheControl: briefly },
}

async function listKeys(folder: StorageBackend, below = ''): Promise<string[]> {
  const entries = (await folder.listDirectory?.(below).catch(() => [])) ?? []
  const found = entries.map(async ({ name, type }) =>
    type === 'directory' ? listKeys(folder, `${below}${name}/`) : [below + name],
  )
  return (await Promise.all(found)).flat()
}

/** The files of one publish, and the copy of the site that this workspace keeps of the publishes before. */
export class SiteFiles {
  private readonly added = new Map<string, UploadEntry>()
  private readonly bundles = new Map<string, TileBundle>()
  constructor(private readonly localCopy: StorageBackend) {}

  static async open(): Promise<SiteFiles> {
    return new SiteFiles(new DesktopStorageBackend(`${await getWorkspaceRoot()}/.published-site`))
  }

  add(group: UploadEntry['group'], path: string, content: Uint8Array | string): void {
    if (!isSafePath(path)) throw new Error(`${String(path)} can't be a file of the site.`)
    const bytes = typeof content === 'string' ? new TextEncoder().encode(content) : content
    this.added.set(path, { path, bytes, group, ...kinds[group] })
  }
  addBundle(path: string, bundle: TileBundle): void {
    this.add('bundle', path, JSON.stringify(bundle))
    this.bundles.set(path, bundle)
  }
  /** A visitor who comes in the middle finds the old pages, or new ones with all that they show. */
  uploads = (): UploadEntry[] =>
    groups.flatMap((group) => [...this.added.values()].filter((one) => one.group === group))

  /** Of this publish, else of the local copy, else of the site: another computer may have published it. */
  readBundle = async (key: string): Promise<TileBundle | null> => {
    if (!isSafePath(key)) return null
    const known = this.bundles.get(key) ?? (await this.localCopy.readJSON(key).catch(() => null))
    const bundle = isTileBundle(known) ? known : await fetchTileBundle(addressOfKey(siteBase(), key))
    if (bundle) this.bundles.set(key, bundle)
    return bundle
  }

  /** Answers how many files that the site no longer has were removed. */
  async keepLocally(usedKeys: ReadonlySet<string>): Promise<number> {
    for (const { path, bytes } of this.added.values()) await this.localCopy.writeFile(path, bytes)
    const unused = (await listKeys(this.localCopy)).filter((key) => !usedKeys.has(key))
    for (const key of unused) await this.localCopy.deleteFile(key)
    return unused.length
  }
}
