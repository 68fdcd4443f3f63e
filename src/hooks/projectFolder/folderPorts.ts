import type { ProjectService } from '../../services/projectFolder/project/ProjectService.ts'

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
  checkExportsReady?(slideId: string): Promise<{ ready: boolean; missing: string[] }>
}

/** What the open project wants from areas that join it later; until then there is no such thing. */
export const folderPorts = {
  createExportManager: (_projectPath: string, _project: ProjectService): ProjectManager | null => null,
  /** Why applying the active theme to a new file changes nothing; null when it does. */
  explainThemeNoOp: (_fileId: string): Promise<string | null> => Promise.resolve(null),
}
export function joinFolderPorts(parts: Partial<typeof folderPorts>): void {
  Object.assign(folderPorts, parts)
}
