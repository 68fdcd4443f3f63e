import Box from '@mui/material/Box'
import Typography from '@mui/material/Typography'
import { useCallback, useEffect } from 'react'
import { materializePresentationAssets } from '../../hooks/deck/deckMedia.ts'
import { buildResolverContext } from '../../hooks/editorStore/resolverContext.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { getCanvasFormat } from '../../model/canvasFormats.ts'
import { drawStill } from '../../previews/drawStill.ts'
import { enqueueThumbnailRender } from '../../previews/renderQueue.ts'
import { pickVariantEntry } from '../../model/pickVariantEntry.ts'
import type { HeskFile, HeskSlide } from '../../model/records.ts'
import { resolveVariantForFormat } from '../../services/content/formatFallback.ts'
import { locateItemFile, readLibraryPresentation } from '../../services/playlists/libraryFiles.ts'
import type { PresentationItem } from '../../services/playlists/records.ts'
import { useLibraryRevision } from '../../services/projectFolder/library/useLibraryProjects.ts'
import { useAnswer } from '../useAnswer.ts'

export function usePresentationFile(item: PresentationItem) {
  useLibraryRevision()
  const { entry, projectFolderPath } = locateItemFile(item) ?? {}
  const read = useCallback(async () => entry && readLibraryPresentation(entry), [entry])
  return { entry, projectPath: projectFolderPath ?? '', file: useAnswer(read).value }
}

export const firstSlideOf = (file: HeskFile | undefined): HeskSlide | undefined =>
  file?.slides.toSorted((a, b) => a.order - b.order)[0]

/** As the outputs make it. */
async function inTheme(slide: HeskSlide, file: HeskFile, themeId: string | null) {
  const state = useEditorStore.getState()
  const theme = themeId === slide.themeRef?.themeId ? null : state.getThemeById(themeId)
  const formatId = slide.primaryFormatId
  const request = { slide, file, formatId, format: getCanvasFormat(formatId) ?? null, theme, forceTheme: true }
  const themed = theme && (await resolveVariantForFormat({ ...request, values: buildResolverContext(state) }))
  return themed?.variant ?? pickVariantEntry(slide)?.[1]
}

async function drawFirstSlide(file: HeskFile, projectPath: string, themeId: string | null): Promise<string | null> {
  const stored = firstSlideOf(file)
  try {
    const [slide] = stored
      ? (await materializePresentationAssets({ ...file, slides: [stored] }, projectPath)).slides
      : []
    const variant = slide && (await inTheme(slide, file, themeId))
    if (!variant) return null
    return URL.createObjectURL(await enqueueThumbnailRender(() => drawStill(variant, 'tile', { projectPath, slide })))
  } catch (error) {
    console.warn('[itemContentSlide] failed to load first slide for', file.id, error)
    return null
  }
}

interface Props {
  file: HeskFile | undefined
  projectPath: string
  /** One that the playlist or its row puts on it. */
  themeId: string | null
}
export function useFirstSlideUrl({ file, projectPath, themeId }: Props): string | null | undefined {
  const draw = useCallback(async () => file && drawFirstSlide(file, projectPath, themeId), [file, projectPath, themeId])
  const { value: url } = useAnswer(draw)
  useEffect(() => (url ? () => URL.revokeObjectURL(url) : undefined), [url])
  return url
}

/** So that nobody has to trust a title alone. */
export function FirstSlide(props: Props) {
  const [slide, url] = [firstSlideOf(props.file), useFirstSlideUrl(props)]
  if (props.file && !slide) return null
  return (
    <Box component="figure" sx={{ m: 0 }}>
      <Box sx={{ aspectRatio: '16 / 9', overflow: 'hidden', bgcolor: '#000000', borderRadius: 'var(--radius-md)' }}>
        {url && <Box component="img" src={url} alt="First slide" sx={{ width: 1, height: 1, objectFit: 'contain' }} />}
      </Box>
      <Typography component="figcaption" variant="caption" color="textSecondary" noWrap sx={{ mt: 0.5, height: 18 }}>
        {slide?.name}
      </Typography>
    </Box>
  )
}
