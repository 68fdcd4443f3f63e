import type { DesktopApi } from '../../../../bridge/contract.ts'
import type { StorageBackend } from './storageBackend.ts'

type Some<Area, Always extends keyof Area> = Pick<Area, Always> & Partial<Area>

/** The five file areas, as the host and every page back end offer them. Test for what is optional before use. */
export interface ProjectFileApi {
  project: Some<DesktopApi['project'], 'readManifest' | 'writeManifest' | 'create' | 'listFiles'>
  heskfile: Some<DesktopApi['heskfile'], 'read' | 'write' | 'rename' | 'delete' | 'listVersions' | 'restoreVersion'>
  asset: Some<DesktopApi['asset'], 'import' | 'importBuffer' | 'readAsBlob' | 'list' | 'exists'>
  preview: Some<DesktopApi['preview'], 'read' | 'write'>
  settings: DesktopApi['settings']
  /** The place behind it; none when the host is. */
  backend?: StorageBackend
}
