import { toSlug } from '../fileNames.ts'
import { generateUuid } from '../../../model/ids.ts'
import type { ProjectFileEntry, ProjectManifest, ProjectSettings } from '../../../model/records.ts'
import type { StorageBackend } from '../storage/storageBackend.ts'

export const ProjectPaths = {
  PROJECT_HESK: 'project.hesk',
  ASSETS_DIR: 'assets',
  ASSET_MANIFEST: 'settings/assets.json',
  LEGACY_ASSET_MANIFEST: 'assets/manifest.json',
  SWATCHES_JSON: 'settings/swatches.json',
  LEGACY_SWATCHES_JSON: 'swatches.json',
  BRANDS_JSON: 'settings/brands.json',
  PREVIEWS_DIR: 'previews',
  EXPORTS_DIR: 'exports',
  SLIDE_INDEX: 'slides/index.json',
  DOCUMENT_INDEX: 'documents/index.json',
  CONTENTS_JSON: 'settings/contents.json',
} as const

/** Folders that `project:create` makes; `files` also comes with the first file. */
export const PROJECT_FOLDERS = ['files', 'assets', 'previews', 'exports', 'settings'] as const
const seededFolders = ['assets', 'previews', 'exports', 'documents', 'settings']
export const CURRENT_SCHEMA_VERSION = 5

const defaultFormats = () => [
  { id: 'widescreen', label: 'Widescreen', width: 1920, height: 1080, isDefault: true },
  { id: 'square', label: 'Square', width: 1080, height: 1080 },
  { id: 'portrait', label: 'Portrait', width: 1080, height: 1920 },
]
/** New records each time, so that no two projects share one. */
export const createProjectSettings = (given: Partial<ProjectSettings> = {}): ProjectSettings => ({
  defaultDesignSize: given.defaultDesignSize ?? { width: 1920, height: 1080 },
  defaultLanguage: given.defaultLanguage ?? 'en',
  availableLanguages: given.availableLanguages ?? [{ code: 'en', label: 'English', isDefault: true }],
  availableFormats: given.availableFormats ?? defaultFormats(),
  autoSave: given.autoSave ?? { enabled: true, intervalMs: 30_000 },
})

export interface ProjectManifestOptions {
  id?: string
  /** The folder's name, from which the slug is made; the project's own name when absent. */
  folderName?: string
  role?: ProjectManifest['role']
  pack?: boolean
  files?: ProjectFileEntry[]
  description?: string
  settings?: Partial<ProjectSettings>
  schemaVersion?: number
}

/** Every new project's manifest, in the key order in which it is stored. */
export function buildProjectManifest(name: string, options: ProjectManifestOptions = {}): ProjectManifest {
  const now = new Date().toISOString()
  return {
    type: 'project',
    heskVersion: 1,
    id: options.id ?? generateUuid(),
    name,
    ...(options.pack && { pack: true }),
    ...(options.role && { role: options.role }),
    files: options.files ?? [],
    createdAt: now,
    updatedAt: now,
    slug: toSlug(options.folderName ?? name),
    version: 1,
    // The level that opening raises: the steps up to the current one find nothing to do in a new project.
    schemaVersion: options.schemaVersion ?? '1.0',
    settings: createProjectSettings(options.settings),
    fonts: [],
    ...(options.description !== undefined && { description: options.description }),
  }
}
export const createProjectManifest = (name: string, files: ProjectFileEntry[] = []): ProjectManifest =>
  buildProjectManifest(name, { files })

export interface SeedOptions {
  manifest: ProjectManifest
  /** Writes the marker file beside the manifest. */
  folderName?: string
  contents?: unknown
  /** Where other readers of downloaded packs and older projects still look for the media list. */
  legacyAssetManifest?: boolean
}

/** Fills a new folder, which the back end must be rooted at. The manifest comes last: it makes the folder a project. */
export async function seedProjectFolder(backend: StorageBackend, options: SeedOptions): Promise<void> {
  for (const folder of seededFolders) await backend.createDirectory?.(folder)
  await backend.writeJSON(ProjectPaths.SWATCHES_JSON, { swatches: {} })
  const assetManifest = options.legacyAssetManifest ? ProjectPaths.LEGACY_ASSET_MANIFEST : ProjectPaths.ASSET_MANIFEST
  await backend.writeJSON(assetManifest, { assets: {} })
  await backend.writeJSON(ProjectPaths.DOCUMENT_INDEX, { documents: [] })
  if (options.contents !== undefined) await backend.writeJSON(ProjectPaths.CONTENTS_JSON, options.contents)
  if (options.folderName) {
    await backend.writeJSON(`${options.folderName}.hesk`, { type: 'hesk-editor-project', version: 1 })
  }
  await backend.writeJSON(ProjectPaths.PROJECT_HESK, options.manifest)
}

export function splitFilePath(filename: string): { folder: string | undefined; stem: string } {
  const slash = filename.lastIndexOf('/')
  return {
    folder: slash < 0 ? undefined : filename.slice(0, slash),
    stem: filename.slice(slash + 1).replace(/\.hesk$/, ''),
  }
}
/** A project file's picture inside `previews/files`: one name for writers, listings and cleaners. */
export const fileThumbnailName = (stem: string, folder?: string | null): string =>
  `${[...(folder ?? '').split('/').filter(Boolean), stem].join('__')}_thumb.webp`
