import type { ProjectFileRecord } from '../../../../bridge/areas/project.ts'
import { toastService } from '../../app/toastService.ts'
import { getWorkspaceRoot } from '../../app/workspaceRoot.ts'
import type { AssetEntry, AssetManifest } from '../assets/assetRecords.ts'
import type { AssetResolver } from '../assets/assetResolver.ts'
import { getAssetService } from '../assets/assetServices.ts'
import { ProjectAssetResolver } from '../assets/projectAssetResolver.ts'
import { toProjectFolderName } from '../fileNames.ts'
import type { FileKind, ProjectManifest } from '../../../model/records.ts'
import { DesktopStorageBackend } from '../storage/desktopStorageBackend.ts'
import type { ProjectFileApi } from '../storage/projectFileApi.ts'
import type { StorageBackend } from '../storage/storageBackend.ts'
import { createWebProjectApi } from '../storage/webProjectApi.ts'
import { encodeProjectFile } from './fileText.ts'
import { forgetProjectSlides } from './folderReaders.ts'
import { importProjectImage, type ImportedImage } from './importProjectImage.ts'
import { getManifestStore, manifestPlace, type ManifestStore } from './manifestStore.ts'
import { migrateOldSlides } from './migrations/oldSlides.ts'
import { migrateProjectStorage } from './migrations/storageLayout.ts'
import { completeManifest } from './openManifest.ts'
import { buildProjectManifest } from './projectLayout.ts'
import { projectPorts } from './projectPorts.ts'
import { withProjectFileLock, withProjectPathLock } from './projectPathLock.ts'
import { reconcileManifestFiles, thumbnailPath } from './reconcileManifestFiles.ts'
import { scopeStorageBackend, storageKey } from '../storage/scopeBackend.ts'
import { mergeWithDisk } from './writeMerge.ts'

const copy = <T>(value: T): T => JSON.parse(JSON.stringify(value)) as T
const madeAt = (file: object): unknown => (file as { updatedAt?: unknown }).updatedAt
const slideCount = (file: object | null) => ((file as { slides?: unknown[] } | null)?.slides ?? []).length

const projectBackend = (api: ProjectFileApi, path: string): StorageBackend =>
  api.backend ? scopeStorageBackend(api.backend, path === '.' ? '' : path) : new DesktopStorageBackend(path)
const sharedPreviewsFolder = async (id: string) =>
  `${await getWorkspaceRoot()}/Settings/SharedPreviews/${toProjectFolderName(id)}`
/** The folder whose `previews` hold a project's pictures. */
export async function previewsRootFor(projectPath: string): Promise<string> {
  await projectPorts.loadSharedProjects()
  const shared = projectPorts.sharedProjectForPath(projectPath)
  return shared?.readOnly ? sharedPreviewsFolder(shared.id) : projectPath
}

export interface WriteFileOptions {
  /** The content is a new file's: nothing of a file that has the name now goes into it. */
  newIdentity?: boolean
  /** Nobody writes into the content's slides afterwards: unedited ones are not turned into text again. */
  sharesSlides?: boolean
}

/** When and how large a file of the host's disk is; null elsewhere. */
async function stampOf(api: ProjectFileApi, path: string): Promise<string | null> {
  const found = api.backend ? null : await globalThis.desktopAPI?.fs?.stat?.(path).catch(() => null)
  return found ? `${found.mtime} ${found.size}` : null
}

/** The open project folder: its files, its manifest and what lies beside them. */
export class ProjectFileService {
  private api: ProjectFileApi
  private readonly givenApi: ProjectFileApi | undefined
  private path: string | null = null
  private working: ProjectManifest | null = null
  /** The manifest as the file held it; what differs from it is this service's own change. */
  private base: ProjectManifest | null = null
  private resolver: AssetResolver | null = null
  private previewsPath: string | null = null
  private openings = 0
  /** What each file held beside its slides when it was last read or written here, and when that write was. */
  private readonly known = new Map<string, { stamp: string | null; fields: object }>()
  /** When the content that was last read or written here was made. */
  private readonly seen = new Map<string, unknown>()
  private stopListening = () => {}

  constructor(api?: ProjectFileApi) {
    this.givenApi = api
    this.api = this.apiFor()
  }
  private apiFor(backend?: StorageBackend): ProjectFileApi {
    if (backend) return createWebProjectApi(backend)
    return this.givenApi ?? (globalThis.desktopAPI?.project ? globalThis.desktopAPI : createWebProjectApi())
  }

  get projectPath(): string | null {
    return this.path
  }
  /** Another one with every opening. A path says less: it may be opened again, or be the same in another place. */
  get session(): number {
    return this.openings
  }
  get manifest(): ProjectManifest | null {
    return this.working
  }
  get assetResolver(): AssetResolver | null {
    return this.resolver
  }
  /** The folder as a storage place, with paths relative to it. */
  getProjectBackend(): StorageBackend {
    return projectBackend(this.api, this.requireProject())
  }
  private store = (): ManifestStore => getManifestStore(manifestPlace(this.getProjectBackend()))
  private filePath = (name: string): string => `${this.requireProject()}/files/${name.replace(/^files\//, '')}`

  requireProject(): string {
    if (this.path === null) throw new Error('No project is open')
    return this.path
  }

  /** Refuses a name whose folder is taken, so that no project is written over another. */
  async createProject(parentPath: string, name: string): Promise<string> {
    const folderName = toProjectFolderName(name)
    const wanted = `${parentPath}/${folderName}`
    const isTaken = this.api.backend
      ? (await this.api.backend.listDirectory?.(wanted))?.length
      : await globalThis.desktopAPI?.fs?.exists(wanted)
    if (isTaken) throw new Error(`A project named "${folderName}" already exists`)
    const path = await this.api.project.create(parentPath, folderName)
    await this.api.project.writeManifest(path, buildProjectManifest(name, { folderName }))
    await this.openProject(path)
    return path
  }

  /**
   * `backend` is the place of a project that lies elsewhere than the host's disk: all files of the open project go
   * there. "." is its root folder.
   */
  async openProject(projectPath: string, backend?: StorageBackend): Promise<ProjectManifest | null> {
    this.closeProject()
    const opening = this.openings
    const api = this.apiFor(backend)
    const project = projectBackend(api, projectPath)
    await projectPorts.loadSharedProjects()
    const shared = projectPorts.sharedProjectForPath(projectPath)
    // Before anybody looks for the media list: an empty new one would shut the old one out.
    if (!shared?.readOnly) await migrateProjectStorage(project)
    const readManifest = () => api.project.readManifest(projectPath).catch(() => null)
    let found = await readManifest()
    if (found && !shared?.readOnly && (await migrateOldSlides(project, found))) found = await readManifest()
    const previewsPath = shared?.readOnly ? await sharedPreviewsFolder(shared.id) : null
    // Another project was opened meanwhile.
    if (opening !== this.openings) return found
    Object.assign(this, { api, path: projectPath, previewsPath })
    this.resolver = new ProjectAssetResolver(getAssetService(project))
    this.base = found && copy(found)
    this.working = found && completeManifest(found, projectPath.split(/[\\/]/).pop()!)
    this.stopListening = this.store().subscribe((written) => this.takeOver(written))
    if (this.working) await this.reconcile(projectPath, this.working)
    return this.working
  }

  private async reconcile(path: string, manifest: ProjectManifest): Promise<void> {
    try {
      const listed = (await this.api.project.listFiles(path)) as (string | { name: string })[]
      const names = listed.map((file) => (typeof file === 'string' ? file : file.name))
      const { files, changed } = await reconcileManifestFiles(
        copy(manifest.files),
        names.filter((name) => name.endsWith('.hesk')),
        {
          readHeskFile: (name) => this.api.heskfile.read(`${path}/files/${name}`),
          relocateThumbnail: (from, to) => this.movePreview(from, to),
        },
      )
      if (this.working !== manifest) return
      if (changed) manifest.files = files
      if (changed || manifest.id !== this.base?.id || manifest.type !== this.base.type) await this.saveManifest()
    } catch (error) {
      console.warn('[ProjectFileService] the file list was not brought in line with the folder:', error)
    }
  }
  /** Another project may be opened meanwhile. */
  private async movePreview(from: string, to: string, root = this.previewsRoot, { preview } = this.api): Promise<void> {
    const bytes = await preview.read(root, from)
    if (!bytes) return
    // First: where only the letters' case differs, both names can be one file's.
    await preview.delete?.(root, from)
    await preview.write(root, to, bytes)
  }
  /** Another service of this window wrote the manifest: its changes show here, this one's unsaved ones stay. */
  private takeOver(written: ProjectManifest): void {
    if (!this.working) return
    const merged = this.store().merge(this.base, this.working, written)
    this.base = copy(written)
    // Callers may hold the manifest: it stays the same object.
    for (const name of Object.keys(this.working)) if (!(name in merged)) delete this.working[name]
    Object.assign(this.working, merged)
  }

  closeProject(): void {
    this.openings++
    this.stopListening()
    this.resolver?.releaseAll()
    this.seen.clear()
    this.stopListening = () => {}
    this.path = this.working = this.base = this.resolver = this.previewsPath = null
    // A new project must not land where the last one lay.
    this.api = this.apiFor()
  }

  /** Fails when there is none, or when it can't be read. */
  async readFile<T = ProjectFileRecord>(name: string): Promise<T | null> {
    const path = this.filePath(name)
    const found = (await this.api.heskfile.read(path)) as T | null
    if (found) this.seen.set(path, madeAt(found))
    if (found && !this.known.get(path)?.stamp) this.note(path, found, null)
    return found
  }
  private note(path: string, content: object, stamp: string | null): void {
    const { slides: _slides, ...fields } = content as { slides?: unknown }
    this.known.set(path, { stamp, fields })
  }

  async writeFile<T extends object>(name: string, content: T, options: WriteFileOptions = {}): Promise<T> {
    if (this.isReadOnly()) return content
    const [project, path, api] = [this.requireProject(), this.filePath(name), this.api]
    return withProjectFileLock(this.getProjectBackend(), name, async () => {
      const onDisk = options.newIdentity ? null : await this.readForMerge(api, path)
      const merged = mergeWithDisk(onDisk, content)
      await api.heskfile.write(path, await encodeProjectFile(merged, options))
      this.seen.set(path, madeAt(merged))
      forgetProjectSlides(project)
      this.note(path, merged, await stampOf(api, path))
      return merged
    })
  }
  /** Reading a large file holds up the page; while nobody else has written it, its fields are known. */
  private async readForMerge(api: ProjectFileApi, path: string): Promise<object | null> {
    const known = this.known.get(path)
    if (known?.stamp && known.stamp === (await stampOf(api, path))) return known.fields
    const found = await api.heskfile.read(path).catch(() => null)
    if (found) await this.keepForeignWork(api, path, found)
    // A file that is locked just now would lose what only others write into it.
    return found ?? known?.fields ?? null
  }

  /** On a shared drive another computer may have saved the file since. The next version could be minutes away. */
  private async keepForeignWork(api: ProjectFileApi, path: string, onDisk: object): Promise<void> {
    if (!this.seen.has(path) || this.seen.get(path) === madeAt(onDisk)) return
    console.warn(`[ProjectFileService] "${path}" was changed elsewhere since it was read here`)
    if (!(await api.heskfile.snapshot?.(path).catch(() => false))) return
    const { name = path } = onDisk as { name?: string }
    toastService.warning(
      `"${name}" was also changed elsewhere, perhaps on another computer. What you see here replaces that. The other version is in this file's Version History.`,
      10_000,
    )
  }

  /** The autosave's road. Null when the write was refused and the file left as it was. */
  async saveActiveFile<T extends object>(name: string, content: T, fileId?: string): Promise<T | null> {
    if (this.isReadOnly()) return null
    const sessionFile = projectPorts.buttonDesignFile()
    if (sessionFile && sessionFile !== name) {
      console.error(
        `[saveActiveFile] Refusing to write "${name}" — a button design session is open, and only "${sessionFile}" may be written while it is. Skipping write.`,
      )
      return null
    }
    if (fileId && !projectPorts.isFileContentConfirmed(fileId) && (await this.wouldEmpty(name, content))) return null
    const { session } = this
    const written = await this.writeFile(name, content, { sharesSlides: true })
    if (this.session !== session) return written
    if (this.working) this.working.updatedAt = new Date().toISOString()
    await this.stampThemeMarkers(name, written)
    return written
  }
  private async wouldEmpty(name: string, content: object): Promise<boolean> {
    if (slideCount(content) > 0) return false
    const onDisk = await this.api.heskfile.read(this.filePath(name)).catch(() => null)
    const count = slideCount(onDisk)
    // A file that is there but can't be read may be full of slides.
    const isUnread =
      !onDisk &&
      (await this.getProjectBackend()
        .fileExists(`files/${name}`)
        .catch(() => true))
    if (!count && !isUnread) return false
    console.error(
      `[saveActiveFile] Refusing to overwrite "${name}" — new content has 0 slides but the on-disk file has ${isUnread ? 'content that can not be read' : count}, and this file's content has not finished loading. Skipping write.`,
    )
    toastService.warning('Autosave skipped — file looks unloaded')
    return true
  }

  async renameFile(oldName: string, newName: string): Promise<void> {
    if (this.isReadOnly()) return
    const [from, to, root, api] = [this.filePath(oldName), this.filePath(newName), this.previewsRoot, this.api]
    await api.heskfile.rename(from, to)
    const [known, seen] = [this.known.get(from), this.seen.get(from)]
    this.forgetPath(from)
    // What had the name before is no other computer's version of this file.
    this.forgetPath(to)
    if (known) this.known.set(to, known)
    if (seen !== undefined) this.seen.set(to, seen)
    // Else lists would show the file without its picture until it is edited.
    if (oldName !== newName)
      await this.movePreview(thumbnailPath(oldName), thumbnailPath(newName), root, api).catch(() => {})
  }
  private forgetPath(path: string): void {
    this.known.delete(path)
    this.seen.delete(path)
  }
  async deleteFile(name: string): Promise<void> {
    if (!this.isReadOnly()) await this.api.heskfile.delete(this.filePath(name))
  }

  async saveManifest(manifest?: ProjectManifest): Promise<void> {
    if (this.isReadOnly()) return
    if (manifest) this.working = manifest
    if (!this.working) throw new Error('No manifest to save')
    const written = await this.store().save(this.base, this.working)
    this.takeOver(written)
  }
  private loadedManifest(): ProjectManifest {
    if (!this.working) throw new Error('No manifest loaded')
    return this.working
  }
  addFileToManifest(filename: string, type: FileKind, order?: number, id?: string): void {
    const { files, role } = this.loadedManifest()
    if (files.some((entry) => entry.filename === filename)) return
    const origin = role === 'download' ? { origin: 'user' as const } : {}
    files.push({ filename, type, order: order ?? files.length, ...(id && { id }), ...origin })
  }
  setManifestFileId(filename: string, id: string | undefined): boolean {
    const entry = this.working?.files.find((candidate) => candidate.filename === filename)
    if (!entry || !id || entry.id === id) return false
    entry.id = id
    return true
  }
  removeFileFromManifest(filename: string): void {
    const manifest = this.loadedManifest()
    manifest.files = manifest.files.filter((entry) => entry.filename !== filename)
  }

  private async stampThemeMarkers(name: string, written: object): Promise<void> {
    const manifest = this.working
    if (!manifest || this.path === null) return
    const { themes } = projectPorts
    const isThemeId = themes.isThemeProjectId(manifest.id)
    const isTheme = isThemeId || typeof manifest.foundationalKey === 'string'
    let isChanged = themes.healThemeMarkers(manifest)
    try {
      if (isTheme) themes.invalidateThemeProjectCache(this.path)
    } catch {
      // The next read of the theme is only slower.
    }
    const { slides } = written as { slides?: unknown[] }
    if (isThemeId && Array.isArray(slides)) {
      const before = manifest.themeContentRevision
      isChanged =
        themes.updateThemeContentRevision(manifest, { [name]: themes.digestThemeSlides(slides) }) !== before ||
        isChanged
    }
    if (!isChanged) return
    try {
      await this.saveManifest()
      console.log('[themes] theme project markers stamped:', manifest.foundationalKey ?? manifest.id)
    } catch (error) {
      console.warn('[themes] failed to stamp theme project markers', error)
    }
  }

  /** Among the other changes of the media folder, so that no two of them choose one name. */
  private async importMedia(work: (api: ProjectFileApi['asset'], path: string) => Promise<string>): Promise<string> {
    const [api, path] = [this.api.asset, this.requireProject()]
    if (this.isReadOnly()) return ''
    return withProjectPathLock(storageKey(this.getProjectBackend(), ''), () => work(api, path))
  }
  importAsset = (sourcePath: string): Promise<string> => this.importMedia((api, path) => api.import(sourcePath, path))
  importAssetBuffer = (name: string, bytes: Uint8Array): Promise<string> =>
    this.importMedia((api, path) => api.importBuffer(path, name, bytes))
  async importImageFileWithHash(blob: Blob, name?: string): Promise<ImportedImage | null> {
    if (!this.resolver || this.isReadOnly()) return null
    return importProjectImage(getAssetService(this.getProjectBackend()), this.resolver, blob, name)
  }
  importImageFile = async (blob: Blob, name?: string): Promise<string | null> =>
    (await this.importImageFileWithHash(blob, name))?.url ?? null
  async importImageFromUrl(url: string, name?: string): Promise<string | null> {
    if (this.path === null) return null
    try {
      const answer = await fetch(url)
      if (!answer.ok) throw new Error(`HTTP ${answer.status}`)
      return await this.importImageFile(await answer.blob(), name)
    } catch (error) {
      console.error('[ProjectFileService] importImageFromUrl failed:', error)
      return null
    }
  }
  async findAssetManifestEntry(hash: string): Promise<AssetEntry | null> {
    const manifest = (await this.readSettings('assets.json')) as AssetManifest | null
    return manifest?.assets?.[hash] ?? null
  }
  /** Under the same lock as every other change of the media list. */
  async registerAssetManifestEntry(hash: string, storedName: string, blob: Blob, fileSize: number): Promise<void> {
    const assets = getAssetService(this.getProjectBackend())
    await assets.withManifestLock(async (manifest) => {
      if (manifest.assets[hash]) return
      manifest.assets[hash] = {
        hash,
        originalName: (blob as Partial<File>).name ?? storedName,
        storedName,
        mimeType: blob.type || 'application/octet-stream',
        fileSize,
        importedAt: new Date().toISOString(),
        usageCount: 0,
      }
      await assets.saveManifest(manifest)
    })
  }

  /** The pictures of a shared project that may not be written lie in the workspace. */
  get previewsRoot(): string {
    return this.previewsPath ?? this.requireProject()
  }
  writeThumbnail = async (name: string, bytes: Uint8Array): Promise<void> => {
    const root = this.previewsRoot
    const isOnHost = !this.api.backend && this.previewsPath === null
    // Else a folder that was renamed, or whose drive is gone, would come back with nothing in it but pictures.
    if (isOnHost && (await globalThis.desktopAPI?.fs?.exists(root)) === false) return
    await this.api.preview.write(root, name, bytes)
  }
  readThumbnail = (name: string): Promise<Uint8Array | null> => this.api.preview.read(this.previewsRoot, name)
  async getThumbnailUrl(name: string): Promise<string | null> {
    const bytes = await this.readThumbnail(name)
    return bytes && URL.createObjectURL(new Blob([new Uint8Array(bytes)], { type: 'image/webp' }))
  }
  listPreviews = async (subPath?: string): Promise<string[] | undefined> =>
    this.api.preview.list?.(this.previewsRoot, subPath)
  deletePreview = async (target: string): Promise<boolean> =>
    (await this.api.preview.delete?.(this.previewsRoot, target)) ?? false

  readSettings = async (name: string): Promise<unknown> => this.api.settings.read(this.requireProject(), name)
  async writeSettings(name: string, data: unknown): Promise<void> {
    if (!this.isReadOnly()) await this.api.settings.write(this.requireProject(), name, data)
  }

  sharedProjectForCurrentPath = () => (this.path === null ? null : projectPorts.sharedProjectForPath(this.path))
  isReadOnly = (): boolean => this.sharedProjectForCurrentPath()?.readOnly === true
}

let shared: ProjectFileService | null = null
/** The window's one service of the open project. */
export const getProjectFileService = (): ProjectFileService => (shared ??= new ProjectFileService())
