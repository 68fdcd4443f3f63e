import { useEffect, useState } from 'react'
import { create, useStore } from 'zustand'
import { folderState } from '../hooks/projectFolder/folderState.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import type { AssetService } from '../services/projectFolder/assets/AssetService.ts'
import type { AssetEntry } from '../services/projectFolder/assets/assetRecords.ts'
import { subscribeRenditionProgress } from '../services/transcode/renditionProgress.ts'

const useRevision = create(() => 0)
/** For changes that bring no swatch with them. */
export const noteAssetsChanged = (): void => useRevision.setState((revision) => revision + 1, true)
subscribeRenditionProgress((_work, end) => end && noteAssetsChanged())

export const useAssetService = (): AssetService | null =>
  useStore(folderState, ({ projectService }) => projectService?.assetService ?? null)

/** The records of the open project's media; undefined until they are read. */
export function useProjectAssets(): AssetEntry[] | undefined {
  const assets = useAssetService()
  const swatches = useEditorStore((state) => state.swatches)
  const revision = useRevision()
  const [read, setRead] = useState<{ assets: AssetService; entries: AssetEntry[] } | null>(null)
  useEffect(() => {
    let isWanted = true
    const failed = (error: unknown) => {
      console.warn('[ProjectContentsView] failed to load manifest assets', error)
      return []
    }
    void assets
      ?.getAllAssets()
      .catch(failed)
      .then((entries) => isWanted && setRead({ assets, entries }))
    return () => void (isWanted = false)
  }, [assets, swatches, revision])
  return read?.assets === assets ? read.entries : undefined
}
