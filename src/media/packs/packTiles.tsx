import { useCallback } from 'react'
import { copySlideRefOntoSlide } from '../../hooks/themes/copySlideRef.ts'
import { renderThemeSlidePreview } from '../../hooks/themes/templatePictures.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { toastService } from '../../services/app/toastService.ts'
import { packFileUrl, packProjectId } from '../../services/packs/packFolder.ts'
import type { PackClip } from '../../services/projectFolder/library/libraryMedia.ts'
import type { StoreSlide } from '../../model/records.ts'
import { toDataUrl } from '../../services/projectFolder/storage/dataUrl.ts'
import type { TemplateRef } from '../../services/themes/themeRecords.ts'
import { formatSize } from '../../services/app/amountTexts.ts'
import { useTileOf } from '../library/libraryActions.ts'
import { MediaTile } from '../library/MediaTile.tsx'
import { useAnswer } from '../useAnswer.ts'
import { downloadClipRendition, formatLabels, useDownloadShares, type ClipFormat } from './packActions.ts'
import type { PackSlide } from './packContents.ts'

const urlsOf = (slug: string, relPaths: (string | undefined)[]) =>
  Promise.all(relPaths.map(async (relPath) => (relPath && (await packFileUrl(slug, relPath))) || undefined))

const durationsMs = new Map<string, number>()
async function clipDurationMs({ filePath, renditions }: PackClip): Promise<number> {
  if (!durationsMs.has(filePath) && renditions.hd!.local) {
    const probe = await globalThis.desktopAPI!.ffmpeg.probe(filePath).catch(() => null)
    if (probe?.duration) durationsMs.set(filePath, Math.round(probe.duration * 1000))
  }
  return durationsMs.get(filePath) ?? 0
}

export function PackClipTile({ clip }: { clip: PackClip }) {
  const { id, projectId, packSlug, filename: name, renditions } = clip
  const { relPath: relPathHd, size: sizeHd, local: localHd } = renditions.hd!
  const find = useCallback(() => urlsOf(clip.packSlug, [clip.previewThumb, clip.previewVideo]), [clip])
  const [picture, video] = useAnswer(find, { keepsFormer: true }) ?? []
  const durationMs = useAnswer(
    useCallback(async () => clip.durationMs ?? clipDurationMs(clip), [clip]),
    { keepsFormer: true },
  )
  const share = useDownloadShares((shares) => shares[id])
  const downloadedAt = useEditorStore((state) => state.installedPacks[packSlug]?.items[relPathHd]?.downloadedAt)
  const library = { projectId, relPath: relPathHd, packSlug, ...(sizeHd > 0 && { expectedSize: sizeHd }) }
  const tile = useTileOf({ kind: 'video', name, src: video ?? picture, source: 'library', library })
  if (!picture && !video && !localHd) return null
  return (
    <MediaTile
      {...tile}
      thumbnailUrl={picture}
      hoverPreviewSources={video ? [{ src: video }] : []}
      durationMs={durationMs}
      badge={localHd ? 'local' : share === undefined ? 'cloud' : 'downloading'}
      timestamp={
        localHd && downloadedAt
          ? new Date(downloadedAt).toLocaleDateString(undefined, { day: 'numeric', month: 'short' })
          : undefined
      }
      downloadProgress={share}
      renditions={Object.entries(renditions).map(([format, one]) => ({
        format,
        label: formatLabels[format as ClipFormat],
        sizeLabel: one.size ? formatSize(one.size) : '',
        local: one.local,
      }))}
      onDownloadRendition={(format) => void downloadClipRendition(clip, format as ClipFormat)}
    />
  )
}

export function PackSlideTile({ slug, slide }: { slug: string; slide: PackSlide }) {
  const { label: name, exportRel, localExport } = slide
  const find = useCallback(() => urlsOf(slug, [slide.previewThumbRel, slide.previewHeroRel]), [slug, slide])
  const [small, large] = useAnswer(find, { keepsFormer: true }) ?? []
  // Without a finished picture its preview is all that there is: that is copied into the project.
  const origin = exportRel
    ? { source: 'library' as const, library: { projectId: packProjectId(slug), relPath: exportRel, packSlug: slug } }
    : { source: 'folder' as const }
  const tile = useTileOf({ kind: 'image', name, src: large ?? small, ...origin })
  if (!small && !large) return null
  return <MediaTile {...tile} thumbnailUrl={small ?? large} badge={exportRel && (localExport ? 'local' : 'cloud')} />
}

async function copyOntoOpenSlide(ref: TemplateRef): Promise<void> {
  const { activeSlideId } = useEditorStore.getState()
  if (!activeSlideId) return toastService.error('Open a slide to add this media to.')
  try {
    await copySlideRefOntoSlide(ref, activeSlideId)
    toastService.success(`"${ref.name}" added to the active slide`)
  } catch (error) {
    console.warn('[CollectionsTab] slide copy failed', error)
    toastService.error("Couldn't copy that slide's content in.")
  }
}

export function PackDesignSlideTile({ slug, path, slide }: { slug: string; path: string; slide: StoreSlide }) {
  const loadThumbnail = useCallback(async () => {
    const picture = await renderThemeSlidePreview(slide, path)
    return picture && toDataUrl(new Uint8Array(await picture.arrayBuffer()), picture.type)
  }, [slide, path])
  const slideRef = { projectId: packProjectId(slug), fileId: slug, slideId: slide.id, name: slide.name || 'Slide' }
  return (
    <MediaTile
      label={slideRef.name}
      aspectRatio="16 / 9"
      slideRef={slideRef}
      loadThumbnail={loadThumbnail}
      onClick={() => void copyOntoOpenSlide(slideRef)}
    />
  )
}
