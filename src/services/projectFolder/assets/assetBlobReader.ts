import { createWebProjectApi } from '../storage/webProjectApi.ts'

type AssetBlobReader = (assetPath: string) => Promise<Uint8Array | null>
let reader: Promise<AssetBlobReader> | null = null

/** Reads the bytes of a medium, with or without the host; decided once for the page. */
export const getAssetBlobReader = (): Promise<AssetBlobReader> =>
  (reader ??= Promise.resolve(globalThis.desktopAPI?.asset?.readAsBlob ?? createWebProjectApi().asset.readAsBlob))
