import AddPhotoAlternateOutlined from '@mui/icons-material/AddPhotoAlternateOutlined'
import Button from '@mui/material/Button'
import { useCallback, useMemo, useRef, useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { AssetService } from '../../services/projectFolder/assets/AssetService.ts'
import { readDroppedMedia } from '../../services/projectFolder/assets/readDroppedMedia.ts'
import { EmptyNote, Grid, matches } from '../parts.tsx'
import { useAnswer } from '../useAnswer.ts'
import { noteAssetsChanged, useAssetService, useProjectAssets } from '../useProjectAssets.ts'
import { useRenditionProgress } from '../useRenditionProgress.ts'
import { ImageVariableHits } from './ImageVariableHits.tsx'
import { useTileOf } from './libraryActions.ts'
import { MediaTile } from './MediaTile.tsx'
import { mergeProjectMedia, type ProjectMediaItem } from './projectMedia.ts'

function ProjectTile({ item, assets }: { item: ProjectMediaItem; assets: AssetService }) {
  const { kind, assetHash, duration = 0, ...named } = item
  const url = useAnswer(useCallback(() => assets.getAssetUrl(assetHash), [assets, assetHash]))
  const loadThumbnail = useCallback(
    async () =>
      (await assets.getAssetThumbnailUrl(assetHash)) ?? (kind === 'image' ? assets.getAssetUrl(assetHash) : null),
    [assets, assetHash, kind],
  )
  const percent = useRenditionProgress(assetHash)
  return (
    <MediaTile
      {...useTileOf({ kind, assetHash, ...named, source: 'project' })}
      loadThumbnail={loadThumbnail}
      durationMs={duration * 1000}
      hoverPreviewSources={kind === 'video' && url ? [{ src: url }] : []}
      badge={percent === undefined ? undefined : `preparing ${Math.round(percent)}%`}
    />
  )
}

function ImportButton({ assets }: { assets: AssetService }) {
  const input = useRef<HTMLInputElement>(null)
  const [isBusy, setBusy] = useState(false)
  const bring = async (files: File[]) => {
    setBusy(true)
    const { medias, hadReadFailure } = await readDroppedMedia({ item: null, files }, assets).finally(() =>
      setBusy(false),
    )
    if (files.length && !medias.length && !hadReadFailure) toastService.warning('That is no picture and no video.')
    noteAssetsChanged()
  }
  return (
    <>
      <Button
        fullWidth
        size="small"
        variant="outlined"
        disabled={isBusy}
        startIcon={<AddPhotoAlternateOutlined />}
        onClick={() => input.current!.click()}
      >
        {isBusy ? 'Importing…' : 'Import media…'}
      </Button>
      <input
        ref={input}
        hidden
        multiple
        type="file"
        accept="image/*,video/*,.heic,.tif,.tiff,.psd,.mkv,.mts"
        onChange={({ currentTarget }) => {
          void bring(Array.from(currentTarget.files ?? []))
          currentTarget.value = ''
        }}
      />
    </>
  )
}

export function ProjectMediaTab({ query, only }: { query: string; only?: string | undefined }) {
  const [assets, entries] = [useAssetService(), useProjectAssets()]
  const swatches = useEditorStore((state) => state.swatches)
  const items = useMemo(
    () => mergeProjectMedia(Object.values(swatches), entries ?? [], { manifestLoaded: entries !== undefined }),
    [swatches, entries],
  )
  if (!assets) return <EmptyNote title="No project is open">Its pictures and videos will be listed here.</EmptyNote>
  const found = items.filter(({ name, kind }) => matches(name, query) && kind === (only ?? kind))
  return (
    <>
      <ImportButton assets={assets} />
      {entries && !items.length && (
        <EmptyNote title="No media in this project yet.">
          Import pictures and videos, or drop them onto a slide.
        </EmptyNote>
      )}
      {items.length > 0 && !found.length && <EmptyNote title="Nothing in this project has that name" />}
      <Grid items={found}>
        {(item) => <ProjectTile key={item.swatchId ?? item.assetHash} item={item} assets={assets} />}
      </Grid>
      <ImageVariableHits query={query} />
    </>
  )
}
