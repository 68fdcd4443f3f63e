import type { AssetRef, Swatch } from '../../../fills/swatchRef.ts'

export type LibraryAssetRef = Extract<AssetRef, { library: unknown }>['library']
export interface VideoFacts {
  width?: number
  height?: number
  /** Seconds. */
  duration?: number
  hasAudio?: boolean
}

/** What media storage wants from areas above it or beside it. They join with `joinAssetPorts`. */
export interface AssetPorts {
  /** Shows a new medium's swatch in the editor. */
  addSwatch(swatch: Swatch): void
  /** The unsaved state of the open project as text, in which the keys of media in use can be found. */
  mentionedInEditor(): string
  announceMediaSource(source: string, media: { assetHash: string; swatchId: string }): void
  probeVideo(absolutePath: string): Promise<VideoFacts>
  /** The value behind a swatch, role, variable or library reference. */
  resolveValueRef(reference: object, options: { brandId?: string }): unknown
  /** The folder of a project of the workspace, by its manifest id. */
  projectFolder(projectId: string): Promise<string | null> | string | null
  reportMissingLibraryRefs(references: LibraryAssetRef[]): void
  /** What is being downloaded, or has been, is not missing. */
  markLibraryAssetComing(reference: LibraryAssetRef, isComing: boolean): void
}

export const assetPorts: AssetPorts = {
  addSwatch() {},
  mentionedInEditor: () => '',
  announceMediaSource() {},
  async probeVideo(path) {
    const probe = globalThis.desktopAPI?.ffmpeg?.probe
    if (!probe) throw new Error('Videos can only be measured in the desktop app')
    return probe(path)
  },
  resolveValueRef: () => null,
  projectFolder: () => null,
  reportMissingLibraryRefs() {},
  markLibraryAssetComing() {},
}
export function joinAssetPorts(parts: Partial<AssetPorts>): void {
  Object.assign(assetPorts, parts)
}
