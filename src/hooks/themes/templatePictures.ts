import { loadProjectSlides } from '../../services/projectFolder/project/folderReaders.ts'
import { keepLinesWhole } from '../../content/songs/wholeLines.ts'
import { createFill } from '../../fills/createFill.ts'
import type { Layer } from '../../layers/layer.ts'
import { pickTemplateForSlide } from '../../layers/templates/pickTemplate.ts'
import { templateCandidates } from '../../layers/templates/themeApplyPlan.ts'
import { drawStill, storeStill } from '../../previews/drawStill.ts'
import { enqueueThumbnailRender } from '../../previews/renderQueue.ts'
import { previewFilesOf, stillPath, webpBlob } from '../../previews/stillFiles.ts'
import { readLivePreviewStamp, stampOfSlide } from '../../previews/stillStamps.ts'
import { resolveLayerAssetSources } from '../../services/projectFolder/assets/assetRefs.ts'
import { pickVariantEntry } from '../../model/pickVariantEntry.ts'
import { pickOptions } from '../../services/content/templateChoice.ts'
import { textEngine } from '../../services/content/textEngine.ts'
import type { StoreSlide, StoreVariant } from '../../model/records.ts'
import { getVariantLayers } from '../../model/variantLayers.ts'
import { broadcastMaskRole } from '../../services/themes/broadcastMasks.ts'
import { enqueueThemeCoverGeneration } from '../../services/themes/themeCoverGenerationQueue.ts'
import type { Theme } from '../../services/themes/themeRecords.ts'
import { loadTemplates, restyle } from './applyTheme.ts'

export async function drawVariant(slide: StoreSlide, variant: StoreVariant, projectPath: string): Promise<Blob> {
  const layers = await resolveLayerAssetSources(variant.layers, projectPath)
  return enqueueThumbnailRender(() => drawStill({ ...variant, layers }, 'tile', { projectPath, slide }))
}

/** A mask's frame holds nothing yet, and would be invisible. */
const withSeenFrame = ({ designRole }: StoreSlide, layers: readonly Layer[]): Layer[] =>
  layers.map((layer) =>
    designRole === broadcastMaskRole && layer.frame
      ? { ...layer, type: 'shape', shape: { type: 'rect', cornerRadius: layer.frame.cornerRadius, fills: [seenFrame] } }
      : layer,
  )
const seenFrame = createFill('color', { color: '#6b7280' })

/** The small picture of a slide that lies in a folder which is not open: the stored one while it still fits. */
export async function renderThemeSlidePreview(slide: StoreSlide, projectPath: string): Promise<Blob | null> {
  const [key, found] = pickVariantEntry(slide, slide.primaryFormatId) ?? []
  if (!key || !found) return null
  const variant = { ...found, layers: withSeenFrame(slide, getVariantLayers(slide, key)) }
  const address = { fileId: slide.fileId ?? '', slideId: slide.id, formatId: variant.formatId }
  const stamp = stampOfSlide({ projectPath, slide }, variant)
  const [stored, bytes] = await Promise.all([
    readLivePreviewStamp(projectPath, address, 'tile').catch(() => null),
    previewFilesOf(projectPath)
      .then((files) => files?.read(stillPath(address, 'tile')))
      .catch(() => null),
  ])
  if (bytes?.length && stored === stamp) return webpBlob(bytes)
  return enqueueThemeCoverGeneration(`${projectPath} ${slide.id}`, async () => {
    const image = await drawVariant(slide, variant, projectPath)
    await storeStill({ projectPath, address, kind: 'tile', image, stamp }).catch(() => {})
    return image
  })
}

/** The slide that stands for a theme: the chosen one, else its title page. */
export async function themeCoverSlide({ cover, projectPath }: Theme, templates: readonly StoreSlide[]) {
  const chosen = cover?.kind === 'slide' ? templates.find(({ id }) => id === cover.slideId) : undefined
  const slide = chosen ?? templates.find(({ designRole }) => designRole === 'title') ?? templates[0]
  return slide ? renderThemeSlidePreview(slide, projectPath) : null
}

/** How a slide would look in a theme; null when the theme has nothing for it. */
export async function previewSlideInTheme(slide: StoreSlide, theme: Theme): Promise<Blob | null> {
  if (!theme.projectPath || theme.missing) return null
  const templates = await loadTemplates(theme)
  const options = { ...pickOptions, noLastResort: true }
  const picked = pickTemplateForSlide(slide, templateCandidates(templates), 0, undefined, options)
  const template = templates.find(({ id }) => id === picked?.slideId)
  return template ? renderSlideWithTemplate(slide, theme, template) : null
}

export async function renderSlideWithTemplate(
  slide: StoreSlide,
  theme: Theme,
  template: StoreSlide,
): Promise<Blob | null> {
  // The projector would lay the words out anew; here they keep its lines, as a design's do.
  const variants = Object.fromEntries(
    Object.entries(slide.variants).map(([key, { projection: _none, ...variant }]) => [key, variant]),
  )
  const [merged] = keepLinesWhole([restyle({ ...slide, variants }, template, theme.id)], textEngine.measure)
  if (!merged) return null
  const [key, variant] = pickVariantEntry(merged, slide.primaryFormatId) ?? []
  return key && variant ? drawVariant(merged, variant, theme.projectPath) : null
}

/** Draws and stores the pictures that a theme's folder lacks, so that a copy of it has them too. Answers how many it has. */
export async function generateThemePreviews(projectPath: string): Promise<number> {
  const slides = await loadProjectSlides(projectPath)
  const pictures = await Promise.all(
    slides.map((slide) => renderThemeSlidePreview(slide, projectPath).catch(() => null)),
  )
  return pictures.filter(Boolean).length
}

export async function listThemeTemplates(theme: Theme) {
  const templates = theme.projectPath ? await loadTemplates(theme) : []
  return templates.map(({ id, name, designRole = 'generic', templateForGame }, at) => ({
    slideId: id,
    name: name || `Template ${at + 1}`,
    role: designRole,
    ...(templateForGame && { templateForGame }),
  }))
}
