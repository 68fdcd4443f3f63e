import type { DocumentFile, HeskFile, ProjectManifest } from '../../src/model/records.ts'
import { local, request } from '../members.ts'

export interface OnlineOnlyScan {
  total: number
  onlineOnly: number
  bytesToFetch: number
  capped: boolean
}
export interface FileVersion {
  /** The version file's name. */
  id: string
  timestamp: string
  path: string
}
/** What `files/*.hesk` can hold. Readers look at `type`. */
export type ProjectFileRecord = HeskFile | DocumentFile

export const projectArea = {
  project: {
    readManifest: request<(projectPath: string) => ProjectManifest | null>('project:readManifest'),
    writeManifest: request<(projectPath: string, data: ProjectManifest) => void>('project:writeManifest'),
    create: request<(parentDir: string, name: string) => string>('project:create'),
    listFiles: request<(projectPath: string) => string[]>('project:listFiles'),
    scanOnlineOnly: request<(projectPath: string) => OnlineOnlyScan>('project:scanOnlineOnly'),
  },
  heskfile: {
    read: request<(filePath: string) => ProjectFileRecord | null>('heskfile:read'),
    /** Bytes become the file's content as they are, anything else as JSON text. */
    write: request<(filePath: string, data: object | Uint8Array) => void>('heskfile:write'),
    rename: request<(oldPath: string, newPath: string) => void>('heskfile:rename'),
    delete: request<(filePath: string) => void>('heskfile:delete'),
    purgeVersions: request<(filePath: string) => void>('heskfile:purgeVersions'),
    listVersions: request<(filePath: string) => FileVersion[]>('heskfile:listVersions'),
    snapshot: request<(filePath: string) => boolean>('heskfile:snapshot'),
    restoreVersion: request<(filePath: string, versionId: string) => void>('heskfile:restoreVersion'),
  },
  asset: {
    import: request<(sourcePath: string, projectPath: string) => string>('asset:import'),
    importBuffer: request<(projectPath: string, filename: string, data: Uint8Array) => string>('asset:importBuffer'),
    readAsBlob: request<(assetPath: string) => Uint8Array | null>('asset:readAsBlob'),
    toProtocolUrl: local<(absolutePath: string) => string>(),
    list: request<(projectPath: string) => string[]>('asset:list'),
    exists: request<(projectPath: string, filename: string) => boolean>('asset:exists'),
  },
  preview: {
    write: request<(projectPath: string, filename: string, data: Uint8Array) => void>('preview:write'),
    writeIndex: request<(projectPath: string, filename: string, json: string) => boolean>('preview:writeIndex'),
    read: request<(projectPath: string, filename: string) => Uint8Array | null>('preview:read'),
    list: request<(projectPath: string, subPath?: string) => string[]>('preview:list'),
    delete: request<(projectPath: string, target: string) => boolean>('preview:delete'),
  },
  settings: {
    read: request<(projectPath: string, filename: string) => unknown>('settings:read'),
    write: request<(projectPath: string, filename: string, data: unknown) => void>('settings:write'),
  },
}
