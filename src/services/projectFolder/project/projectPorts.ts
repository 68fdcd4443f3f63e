import type { ProjectManifest } from '../model/records.ts'

/** What the theme service does to the manifest of a theme project. */
export interface ThemeMarkers {
  isThemeProjectId(id: string): boolean
  /** Changes the manifest in place; true when it did. */
  healThemeMarkers(manifest: ProjectManifest): boolean
  invalidateThemeProjectCache(projectPath: string): void
  digestThemeSlides(slides: readonly unknown[]): string
  /** Changes the manifest in place and answers its new `themeContentRevision`. */
  updateThemeContentRevision(manifest: ProjectManifest, digests: Record<string, string>): unknown
  afterThemeFileWrite(folder: string, fileName: string, slides: readonly unknown[]): Promise<void> | void
  notifyThemeFolderChanged(folder: string): void
  renameThemeDesignation(root: string, oldPath: string, newPath: string, name: string): Promise<void> | void
}

/** What project folders want from areas above or beside them. They join with `joinProjectPorts`. */
export interface ProjectPorts {
  /** Awaited before a folder is opened: until then no shared project is known. */
  loadSharedProjects(): Promise<void>
  /** The registered shared project whose folder holds this path. */
  sharedProjectForPath(path: string): { id: string; readOnly?: boolean } | null
  /** The one file that may be written while a control button's design is open. */
  buttonDesignFile(): string | null
  isFileContentConfirmed(fileId: string): boolean
  themes: ThemeMarkers
  /** After an open project's folder has moved. */
  onProjectMoved(oldPath: string, newPath: string): void
  /** Saves and closes the project before its folder moves, when it is the open one; answers how to open it again. */
  releaseProject(path: string): Promise<((newPath: string) => Promise<void>) | null>
  /** The content catalogue's name for a pack. */
  catalogueNameForPack(slug: string): string | null
}

export const projectPorts: ProjectPorts = {
  loadSharedProjects: async () => {},
  sharedProjectForPath: () => null,
  buttonDesignFile: () => null,
  // Nobody has confirmed anything yet: an empty save then never replaces a file with slides.
  isFileContentConfirmed: () => false,
  themes: {
    isThemeProjectId: () => false,
    healThemeMarkers: () => false,
    invalidateThemeProjectCache() {},
    digestThemeSlides: () => '',
    updateThemeContentRevision: (manifest) => manifest.themeContentRevision,
    afterThemeFileWrite() {},
    notifyThemeFolderChanged() {},
    renameThemeDesignation() {},
  },
  onProjectMoved() {},
  releaseProject: async () => null,
  catalogueNameForPack: () => null,
}
export function joinProjectPorts(parts: Partial<ProjectPorts>): void {
  Object.assign(projectPorts, parts)
}
