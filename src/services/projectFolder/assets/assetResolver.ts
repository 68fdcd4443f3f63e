import type { MediaSource } from '../../../fills/fill.ts'
import type { Layer } from '../../../layers/layer.ts'

/**
 * The open project's two-way map between stored media paths ("../assets/photo.jpg") and addresses that this window
 * can load. Stored files hold the first, the editor's layers the second.
 */
export interface AssetResolver {
  /** The address of a stored path, or null when the file is gone. */
  resolve(storedPath: string): Promise<string | null>
  /** Copies whose stored paths are addresses. */
  resolveLayerAssets(layers: readonly Layer[]): Promise<Layer[]>
  /** The way back, for saving. Layers without anything to change stay the same objects. */
  unresolveLayerAssets(layers: readonly Layer[]): Promise<Layer[]>
  /** The stored path behind an address that this resolver handed out or was told. */
  reverseLookup(address: string): string | undefined
  registerMapping(storedPath: string, address: string): void
  hasReverseMapping(address: string): boolean
  /** Whether loading can rebuild the source from the medium's hash or swatch, so that a file need not keep it. */
  canRecover(media: MediaSource): Promise<boolean>
  /** The absolute path of a medium's file, for jobs of the host. */
  resolvePath(source: string | undefined, assetHash?: string): Promise<string | null>
  probe(path: string): Promise<{ durationSec: number; hasAudio: boolean } | null>
  /** Frees every address that it made. */
  releaseAll(): void
}
