import { hasHost } from '../../app/hasHost.ts'
import { desktopVideoStillExtractor, extractPosterStill } from '../../transcode/videoPosterStills.ts'
import { ProjectPaths } from '../project/projectLayout.ts'
import { toDataUrl } from '../storage/dataUrl.ts'
import { hasParentSegment, type StorageBackend } from '../storage/storageBackend.ts'
import { resolveAssetRelPath, type AssetEntry } from './assetRecords.ts'
import { decodeName, storedNameInSource } from './assetSources.ts'
import { getMimeTypeFromFilename } from './mediaTypes.ts'
import { buildProxyImage, grabVideoThumbnail, makeThumbnail, mediaPictures } from './mediaPictures.ts'

const folder = `${ProjectPaths.PREVIEWS_DIR}/assets`
const release = (url: string | null | undefined) => {
  if (url?.startsWith('blob:')) URL.revokeObjectURL(url)
}

/** Pictures made once per key. A failure is kept too, so that a list does not try it again with every look. */
class PictureUrls {
  private readonly done = new Map<string, string | null>()
  private readonly building = new Map<string, Promise<string | null>>()
  private readonly what: string
  constructor(what: string) {
    this.what = what
  }

  peek = (key: string) => this.done.get(key)
  get(key: string, build: () => Promise<string | null>): Promise<string | null> {
    const known = this.done.get(key)
    if (known !== undefined) return Promise.resolve(known)
    const running = this.building.get(key)
    if (running) return running
    const made = build()
      .catch((error: unknown) => {
        console.warn(`[assets] ${this.what} generation failed`, key, error)
        return null
      })
      .then((url) => {
        // Forgotten meanwhile: the medium was deleted.
        if (this.building.get(key) !== made) return url
        this.building.delete(key)
        this.done.set(key, url)
        return url
      })
    this.building.set(key, made)
    return made
  }
  forget(isMeant: (key: string) => boolean): void {
    for (const [key, url] of Array.from(this.done)) {
      if (!isMeant(key)) continue
      release(url)
      this.done.delete(key)
    }
    for (const key of Array.from(this.building.keys())) if (isMeant(key)) this.building.delete(key)
  }
}

/** Addresses, thumbnails and smaller copies of a project's media. */
export abstract class AssetUrls {
  protected readonly projectPath: string
  protected readonly storage: StorageBackend
  /** The same storage, seen from the project folder. */
  protected readonly project: StorageBackend
  private readonly urls = new Map<string, string>()
  private readonly hashes = new Map<string, string>()
  private readonly thumbnails = new PictureUrls('thumbnail')
  private readonly proxies = new PictureUrls('proxy')

  constructor(projectPath: string, storage: StorageBackend, project: StorageBackend) {
    this.projectPath = projectPath
    this.storage = storage
    this.project = project
  }
  abstract getAssetEntry(hash: string): Promise<AssetEntry | null>
  abstract getAssetBlob(hash: string): Promise<Blob | null>
  abstract getPath(relPath: string): string

  async getAssetUrl(hash: string): Promise<string | null> {
    const known = this.urls.get(hash)
    if (known) return known
    const entry = await this.getAssetEntry(hash)
    const url = entry && (await this.urlForStoredFile(this.getPath(resolveAssetRelPath(entry)), entry.mimeType))
    if (!url) return null
    const meanwhile = this.urls.get(hash)
    if (meanwhile) {
      release(url)
      return meanwhile
    }
    this.urls.set(hash, url)
    this.hashes.set(url, hash)
    return url
  }
  lookupHashForUrl = (url: string): string | undefined => this.hashes.get(url)

  /** Streamed by the host where the file has a place on its disk; else its bytes, which cost memory. */
  async urlForStoredFile(path: string, mimeType: string): Promise<string | null> {
    const absolutePath = this.storage.getAbsolutePath?.(path)
    const toProtocolUrl = globalThis.desktopAPI?.asset?.toProtocolUrl
    if (toProtocolUrl && absolutePath) return toProtocolUrl(absolutePath)
    const bytes = await this.storage.readFile(path)
    if (!bytes) return null
    return hasHost() ? toDataUrl(bytes, mimeType) : URL.createObjectURL(new Blob([bytes], { type: mimeType }))
  }

  async getAssetFilePath(hash: string): Promise<string | null> {
    const entry = await this.getAssetEntry(hash)
    return (entry && this.project.getAbsolutePath?.(resolveAssetRelPath(entry))) ?? null
  }
  async getAssetFileBlob(hash: string): Promise<{ blob: Blob; absPath: string } | null> {
    const toProtocolUrl = globalThis.desktopAPI?.asset?.toProtocolUrl
    const [entry, absPath] = [await this.getAssetEntry(hash), await this.getAssetFilePath(hash)]
    if (!toProtocolUrl || !entry || !absPath) return null
    const blob = await fetchBlob(toProtocolUrl(absPath))
    if (!blob) return null
    return { blob: blob.type === entry.mimeType ? blob : new Blob([blob], { type: entry.mimeType }), absPath }
  }
  async getAssetBlobBySrc(source: string): Promise<Blob | null> {
    if (!source) return null
    const name = storedNameInSource(source)
    if (name === null) return fetchBlob(source)
    // The name as it stands comes first: a stored name may itself hold a "%20".
    for (const candidate of new Set([name, decodeName(name)])) {
      if (hasParentSegment(candidate)) continue
      const bytes = await this.project.readFile(`assets/${candidate}`)
      if (bytes) return new Blob([bytes], { type: getMimeTypeFromFilename(candidate) })
    }
    return null
  }

  getAssetThumbnailUrl(hash: string, size = mediaPictures.thumbnailSize): Promise<string | null> {
    const key = `${hash}_${size}`
    return this.thumbnails.get(key, () => this.buildThumbnail(hash, key, size))
  }
  getAssetProxyUrl = (hash: string): Promise<string | null> => this.proxies.get(hash, () => this.buildProxy(hash))
  /** Undefined when it was never built. */
  peekAssetProxyUrl = (hash: string): string | null | undefined => this.proxies.peek(hash)

  async buildThumbnail(hash: string, key: string, size: number): Promise<string | null> {
    const entry = await this.getAssetEntry(hash)
    if (!entry) return null
    return this.storedPicture(`${folder}/${key}.webp`, 'thumbnail', hash, async () => {
      if (entry.mimeType === 'image/svg+xml') return null
      if (entry.mimeType.startsWith('video/')) {
        const url = await this.getAssetUrl(hash)
        return url && ((await grabVideoThumbnail(url, size)) ?? thumbnailByHost(url, size))
      }
      const blob = await this.getAssetBlob(hash)
      return blob && makeThumbnail(blob, size)
    })
  }
  async buildProxy(hash: string): Promise<string | null> {
    const entry = await this.getAssetEntry(hash)
    if (!entry || entry.mimeType === 'image/svg+xml' || entry.mimeType.startsWith('video/')) return null
    return this.storedPicture(`${folder}/${hash}_proxy2048.webp`, 'proxy rendition', hash, async () => {
      const blob = await this.getAssetBlob(hash)
      return blob && buildProxyImage(blob, mediaPictures.proxyBound)
    })
  }

  private async storedPicture(
    path: string,
    what: string,
    hash: string,
    make: () => Promise<Blob | null | ''>,
  ): Promise<string | null> {
    if (await this.project.fileExists(path)) return this.urlForStoredFile(this.getPath(path), 'image/webp')
    const picture = await make()
    if (!picture) return null
    try {
      await this.project.createDirectory?.(folder)
      await this.project.writeFile(path, picture)
    } catch (error) {
      console.warn(`[assets] could not persist ${what}`, hash, error)
      return URL.createObjectURL(picture)
    }
    return this.urlForStoredFile(this.getPath(path), 'image/webp')
  }

  async deleteDerivedRenditions(hash: string): Promise<void> {
    const isOwn = (name: string) => name.startsWith(`${hash}_`)
    const listed = await this.project.listDirectory?.(folder).catch(() => [])
    const names = listed
      ? listed.map((entry) => entry.name).filter(isOwn)
      : [`${hash}_${mediaPictures.thumbnailSize}.webp`, `${hash}_proxy2048.webp`]
    await Promise.all(names.map((name) => this.project.deleteFile(`${folder}/${name}`).catch(() => {})))
    this.thumbnails.forget(isOwn)
    this.proxies.forget((key) => key === hash)
    for (const [url, owner] of Array.from(this.hashes)) if (owner === hash) this.hashes.delete(url)
  }
  protected async forgetAssetUrls(hash: string): Promise<void> {
    release(this.urls.get(hash))
    this.urls.delete(hash)
    await this.deleteDerivedRenditions(hash)
  }
  revokeAllUrls(): void {
    for (const url of this.urls.values()) release(url)
    this.urls.clear()
    this.hashes.clear()
    this.thumbnails.forget(() => true)
    this.proxies.forget(() => true)
  }
}

/** For a clip that no page can play. */
async function thumbnailByHost(url: string, size: number): Promise<Blob | null> {
  const extractStill = desktopVideoStillExtractor()
  const still = extractStill && (await extractPosterStill({}, { resolveSrc: () => url, extractStill }))
  const picture = still && (await fetchBlob(still))
  return picture ? makeThumbnail(picture, size) : null
}

async function fetchBlob(url: string): Promise<Blob | null> {
  try {
    const answer = await fetch(url)
    return answer.ok ? await answer.blob() : null
  } catch {
    return null
  }
}
