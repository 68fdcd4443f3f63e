import type { AssetService } from '../../services/projectFolder/assets/AssetService.ts'
import type { StoreSlide, StoreVariant } from '../../services/projectFolder/model/records.ts'
import type { ProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import type { ProjectSlides } from '../../services/projectFolder/project/projectPorts.ts'

export interface GenerationStatus {
  isGenerating: boolean
  generatingCount: number
  pendingCount: number
  generatingKeys: string[]
}
export const idleStatus: GenerationStatus = Object.freeze({
  isGenerating: false,
  generatingCount: 0,
  pendingCount: 0,
  generatingKeys: [],
})
/** A manager of pictures or exports, as far as opening and closing a project goes. */
export interface ProjectManager {
  subscribe?(listener: (status: GenerationStatus) => void): () => void
  destroy?(): void
  generateAll?(onProgress?: (finished: number, total: number) => void): Promise<{ success: boolean }[]>
  generateForVariant?(slideId: string, variantKey: string): Promise<unknown>
}

/** What the open project wants from areas that join it later; until then there is no such thing. */
export const folderPorts = {
  createPreviewManager: (_projectPath: string, _slides: ProjectSlides, _assets: AssetService): ProjectManager | null =>
    null,
  createExportManager: (_projectPath: string, _project: ProjectService): ProjectManager | null => null,
  /** Brings the subscribed brands into the store; null when the project closed. */
  hydrateBrands: (_project: ProjectService | null): Promise<unknown> | void => {},
  /** Frees the window's engines and picture caches. */
  releaseEngines: (): Promise<unknown> | void => {},
  /** The stored picture of a slide, when it still shows what the variant holds. */
  readFreshTile: (_slide: StoreSlide, _variant: StoreVariant): Promise<string | null> => Promise.resolve(null),
  renderThumbnail: (_slide: StoreSlide, _variant: StoreVariant): Promise<string | null> => Promise.resolve(null),
  /** Why applying the active theme to a new file changes nothing; null when it does. */
  explainThemeNoOp: (_fileId: string): Promise<string | null> => Promise.resolve(null),
  /** Where a published pack's files lie. */
  packAddress: (_packName: string): string | null => null,
}
export function joinFolderPorts(parts: Partial<typeof folderPorts>): void {
  Object.assign(folderPorts, parts)
}
