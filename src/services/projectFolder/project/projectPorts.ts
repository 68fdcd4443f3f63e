import type { HeskSlide, ProjectManifest } from '../../../model/records.ts'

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
  /**
   * Adds and saves a slide through the editor when it holds the file's content, whose next save would drop it from the
   * disk again. False for every other file.
   */
  addSlideToOpenFile(filePath: string, slide: HeskSlide): Promise<boolean>
  themes: ThemeMarkers
  /**
   * For work that moves or removes a project's folder and answers where the project lies then, or null. The open project
   * is saved and closed before and opened again after; no other one opens or closes meanwhile.
   */
  whileReleased(path: string, work: () => Promise<string | null>): Promise<void>
  /** The content catalogue's name for a pack. */
  catalogueNameForPack(slug: string): string | null
}

export const projectPorts: ProjectPorts = {
  loadSharedProjects: async () => {},
  sharedProjectForPath: () => null,
  buttonDesignFile: () => null,
  // Nobody has confirmed anything yet: an empty save then never replaces a file with slides.
  isFileContentConfirmed: () => false,
  addSlideToOpenFile: async () => false,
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
  async whileReleased(_path, work) {
    await work()
  },
  catalogueNameForPack: () => null,
}
export function joinProjectPorts(parts: Partial<ProjectPorts>): void {
  Object.assign(projectPorts, parts)
}
