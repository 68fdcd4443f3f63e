import type { AssetService } from '../assets/AssetService.ts'
import { getAssetService } from '../assets/assetServices.ts'
import type { ProjectManifest, ProjectSettings } from '../../../model/records.ts'
import { SlideService } from '../previews/SlideService.ts'
import { placeName, scopeStorageBackend, storageKey } from '../storage/scopeBackend.ts'
import type { StorageBackend } from '../storage/storageBackend.ts'
import { getManifestStore, manifestPlace, type ManifestStore } from './manifestStore.ts'
import { migrateProjectSchema } from './migrations/projectSchema.ts'
import { setOpenProjectKey } from './openProjectKey.ts'
import { ProjectPaths } from './projectLayout.ts'
import { ProjectSwatches } from './projectSwatches.ts'
import { removeStaleFolders } from './staleFolders.ts'

export interface ProjectFont {
  family: string
  weights: number[]
  styles?: string[]
}
export interface ProjectStructure {
  project: ProjectManifest
  slideCount: number
  documentCount: number
  assetCount: number
  totalSize: number
  slideIds: string[]
  staleVariants: { slideId: string; variantKey: string }[]
}
type Language = ProjectSettings['availableLanguages'][number]
type Format = ProjectSettings['availableFormats'][number]

const union = <T>(old: readonly T[] = [], added: readonly T[] = []): T[] => [...new Set([...old, ...added])]

function withFont(fonts: ProjectFont[], font: ProjectFont): ProjectFont[] {
  if (!fonts.some((known) => known.family === font.family)) return [...fonts, font]
  return fonts.map((known) =>
    known.family === font.family
      ? {
          ...known,
          weights: union(known.weights, font.weights),
          ...(font.styles && { styles: union(known.styles, font.styles) }),
        }
      : known,
  )
}

/** The records of one open project: its manifest, settings, fonts and swatches. */
export class ProjectService extends ProjectSwatches {
  private readonly projectPath: string
  private readonly storage: StorageBackend
  private readonly manifests: ManifestStore
  private cached: ProjectManifest | null = null
  private base: ProjectManifest | null = null
  private seen: ProjectManifest | null = null
  private slides: SlideService | null = null

  constructor(projectPath: string, storage: StorageBackend) {
    const path = projectPath.replace(/\/+$/, '')
    const project = scopeStorageBackend(storage, path)
    super(project, getAssetService(storage, path))
    this.projectPath = path
    this.storage = storage
    this.manifests = getManifestStore(manifestPlace(storage, path))
  }
  getPath = (path: string): string => (this.projectPath ? `${this.projectPath}/${path}` : path)
  getProjectPath = (): string => this.projectPath
  getStorage = (): StorageBackend => this.storage
  getScopedBackend = (): StorageBackend => this.project
  onManifestWritten = (listener: () => void): (() => void) => this.manifests.subscribe(listener)
  get assetService(): AssetService {
    return this.assets
  }
  get slideService(): SlideService {
    return (this.slides ??= new SlideService(this.projectPath, this.storage))
  }

  async loadProject(): Promise<ProjectManifest | null> {
    const { latest } = this.manifests
    if (this.cached && latest === this.seen) return this.cached
    // Another service of this window saved since: its changes come in, the caller's unsaved ones stay.
    if (this.cached && latest) return this.keep(latest, this.manifests.merge(this.base, this.cached, latest))
    const found = await this.manifests.read()
    if (!found) return null
    const { data, result } = migrateProjectSchema(structuredClone(found))
    if (!result.migrated) return this.keep(found, data)
    const { fromVersion, toVersion, changes } = result
    console.log(`[ProjectService] Migrated project from v${String(fromVersion)} to v${toVersion as number}:`, changes)
    return this.keep(await this.manifests.save(found, data).catch(() => found), data)
  }
  private keep(base: ProjectManifest, manifest: ProjectManifest = structuredClone(base)): ProjectManifest {
    this.seen = this.manifests.latest
    this.base = base
    this.cached = manifest
    return manifest
  }

  /** Only what the caller changed goes over the file; another service may have written since. */
  async saveProject(manifest: ProjectManifest): Promise<void> {
    this.keep(await this.manifests.save(this.base, manifest, { raiseVersion: true }))
  }
  private async change(change: (fresh: ProjectManifest) => ProjectManifest): Promise<ProjectManifest> {
    return this.keep(await this.manifests.change(change, { raiseVersion: true }))
  }
  updateProject = (part: Partial<ProjectManifest>): Promise<ProjectManifest> =>
    this.change((fresh) => ({ ...fresh, ...part }) as ProjectManifest)
  async updateSettings(part: Partial<ProjectSettings>): Promise<ProjectSettings> {
    return (await this.change((fresh) => ({ ...fresh, settings: { ...fresh.settings, ...part } }))).settings
  }
  getSettings = async (): Promise<ProjectSettings | null> => (await this.loadProject())?.settings ?? null

  private async addSetting<T>(name: 'availableLanguages' | 'availableFormats', item: T, isSame: (known: T) => boolean) {
    await this.change((fresh) => {
      const known = (fresh.settings?.[name] ?? []) as T[]
      return known.some(isSame) ? fresh : { ...fresh, settings: { ...fresh.settings, [name]: [...known, item] } }
    })
  }
  addLanguage = (language: Language): Promise<void> =>
    this.addSetting('availableLanguages', language, ({ code }) => code === language.code)
  addFormat = (format: Format): Promise<void> =>
    this.addSetting('availableFormats', format, ({ id }) => id === format.id)

  getFonts = async (): Promise<ProjectFont[]> => ((await this.loadProject())?.fonts ?? []) as ProjectFont[]
  async updateFonts(fonts: ProjectFont[]): Promise<void> {
    await this.updateProject({ fonts })
  }
  async addFont(font: ProjectFont): Promise<void> {
    await this.change((fresh) => ({ ...fresh, fonts: withFont((fresh.fonts ?? []) as ProjectFont[], font) }))
  }

  /** Stamps decide what the next submission replaces, so each is read back before it counts as written. */
  private async stamp(change: (fresh: ProjectManifest) => ProjectManifest): Promise<ProjectManifest | null> {
    if (!(await this.manifests.read())) {
      const path = this.getPath(ProjectPaths.PROJECT_HESK)
      throw new Error(`project.hesk not readable at "${path}" (storage: ${placeName(this.storage)})`)
    }
    await this.change(change)
    return this.manifests.read()
  }
  async stampSubmissionIdentity(slug: string, submission: unknown): Promise<void> {
    const written = await this.stamp((fresh) => ({ ...fresh, slug, submission }))
    if (written?.slug === slug) return
    throw new Error(
      `identity write did not persist (storage: ${placeName(this.storage)}, read-back slug: ${written?.slug})`,
    )
  }
  async stampShipped(shipped: { slug?: string; submittedAt?: string; [field: string]: unknown }): Promise<void> {
    const written = await this.stamp((fresh) => ({ ...fresh, settings: { ...fresh.settings, shipped } }))
    const found = written?.settings.shipped as typeof shipped | undefined
    if (found?.submittedAt === shipped.submittedAt && found?.slug === shipped.slug) return
    throw new Error(
      `shipped stamp did not persist (storage: ${placeName(this.storage)}, read-back: ${JSON.stringify(found)})`,
    )
  }

  exists = async (): Promise<boolean> =>
    (await this.project.fileExists(ProjectPaths.PROJECT_HESK)) || this.project.fileExists('files')

  async getStructure(): Promise<ProjectStructure | null> {
    const project = await this.loadProject()
    if (!project) return null
    const [slideIds, staleVariants, assets, totalSize] = await Promise.all([
      this.slideService.getSlideIds(),
      this.slideService.getStaleVariants(),
      this.assets.getAllAssets(),
      this.assets.getTotalSize(),
    ])
    const slideCount = slideIds.length
    return { project, slideCount, documentCount: 0, assetCount: assets.length, totalSize, slideIds, staleVariants }
  }

  async cleanupStaleFolders(): Promise<string[]> {
    const manifest = await this.loadProject()
    if (manifest) return (await removeStaleFolders(this.project, manifest)).map(this.getPath)
    console.warn('[ProjectService] Cannot cleanup stale folders: no project loaded')
    return []
  }

  clearCache(): void {
    this.cached = this.base = null
    this.manifests.forget()
    this.forgetSwatches()
    // Not its addresses: the canvas shows them.
    this.assets.invalidateManifest()
    this.slides?.clearCache()
  }
}

let current: ProjectService | null = null
/** The open project's service, or null. */
export const getCurrentProjectService = (): ProjectService | null => current
export function setCurrentProjectService(service: ProjectService | null): void {
  current = service
  setOpenProjectKey(service && storageKey(service.getScopedBackend(), ''))
}
