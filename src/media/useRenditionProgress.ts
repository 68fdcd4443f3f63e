import { useSyncExternalStore } from 'react'
import { getRenditionProgress, subscribeRenditionProgress } from '../services/transcode/renditionProgress.ts'

/** 0 to 100, while the clip is being prepared for screens. */
export const useRenditionProgress = (assetHash: string | undefined): number | undefined =>
  useSyncExternalStore(subscribeRenditionProgress, () => (assetHash ? getRenditionProgress(assetHash) : undefined))
