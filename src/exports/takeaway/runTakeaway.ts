import { buildCreditFooterLines, collectRequiredCredits, noticesOf } from '../../content/credits.ts'
import type { ResolveScope } from '../../fills/resolveValue.ts'
import type { EditorGet, EditorState } from '../../hooks/editorStore/state.ts'
import type { Size } from '../../layers/mask.ts'
import { loadLicenses } from '../../services/app/licensesService.ts'
import { findRoleTemplate } from '../../services/content/templateChoice.ts'
import { resolveLayerAssetSources } from '../../services/projectFolder/assets/assetRefs.ts'
import { toSafeFileName } from '../../services/projectFolder/fileNames.ts'
import { DEFAULT_CANVAS_SIZE } from '../../model/canvasFormats.ts'
import type { StoreSlide } from '../../model/records.ts'
import { getVariantKey } from '../../model/variantKeys.ts'
import { getVariantLayers } from '../../model/variantLayers.ts'
import { loadProjectSlides } from '../../services/projectFolder/project/folderReaders.ts'
import { withoutStyleLinks } from '../../services/themes/themeStyle.ts'
import { saveArchive } from '../exportArchive.ts'
import { opaqueGround, slidesForExport, type ExportedSlide } from '../exportedSlides.ts'
import { isPreviewOnly } from '../ExportManager.ts'
import { makeSlideImage } from '../images/slideImage.ts'
import { resolvePdfSaveTarget, saveExport } from '../saveTarget.ts'
import {
  assembleTakeawayPages,
  buildTakeawayNotes,
  slideWords,
  type Card,
  type TakeawayContent,
  type TakeawayPage,
  type TakeawaySlide,
} from './takeawayPages.ts'
import { takeawayVariables } from '../../hooks/providers/takeawayProvider.ts'

export type TakeawayKind = 'pdf' | 'carousel' | 'notes'
export type TakeawayRequest = Omit<TakeawayContent, 'requiredCreditNotices'>
type Progress = (index: number, total: number, pageName: string) => void

const carouselFormatId = 'square'

function takeawaySlide(state: EditorState, slide: StoreSlide, language: string, formatId: string): TakeawaySlide {
  const variant = state.getVariantLayersForExport(slide.id, language, formatId, 'main')
  const layers = (variant?.layers ?? slide.layers ?? []).filter((layer) => !isPreviewOnly(layer))
  return {
    id: slide.id,
    name: slide.name,
    layers,
    canvasSize: variant?.canvasSize ?? DEFAULT_CANVAS_SIZE,
    ...(variant?.backgroundColor && { backgroundColor: variant.backgroundColor }),
    backgroundEnabled: Boolean(variant?.backgroundColor),
    text: slideWords(layers, language),
  }
}

/** The theme's card of a role, in the format whose shape is nearest to that of the slides. */
async function themeCard(themePath: string | undefined, role: string, size: Size): Promise<Card | null> {
  if (!themePath) return null
  const templates = await loadProjectSlides(themePath).catch(() => [])
  const template = findRoleTemplate(
    templates.filter(({ designRole }) => designRole === role),
    role,
  )
  if (!template) return null
  const distance = ({ width, height }: Size) => Math.abs(Math.log(width / height / (size.width / size.height)))
  const [key, { canvasSize, backgroundColor }] = Object.entries(template.variants).toSorted(
    ([, a], [, b]) => distance(a.canvasSize) - distance(b.canvasSize),
  )[0]!
  const shown = getVariantLayers(template, key).filter((layer) => !isPreviewOnly(layer))
  const layers = await resolveLayerAssetSources(withoutStyleLinks(shown), themePath)
  return { layers, canvasSize, ...(backgroundColor && { backgroundColor }), backgroundEnabled: !!backgroundColor }
}

async function buildTakeawayPages(content: TakeawayContent, slides: TakeawaySlide[], themePath: string | undefined) {
  const fallbackCanvasSize = slides[0]?.canvasSize ?? DEFAULT_CANVAS_SIZE
  const coverTemplate = await themeCard(themePath, 'takeaway-cover', fallbackCanvasSize)
  const closingTemplate = await themeCard(themePath, 'takeaway-closing', fallbackCanvasSize)
  return assembleTakeawayPages({ ...content, slides, coverTemplate, closingTemplate, fallbackCanvasSize })
}

/** A template's text that names "{takeaway.churchName}" shows what was typed. */
function scopeOf({ presentationName, eventDate, brand }: TakeawayRequest): ResolveScope {
  const variables = new Map(
    takeawayVariables({ presentationName, date: eventDate, ...brand }).map((one) => [one.id, one]),
  )
  return { providers: new Map([['takeaway', { variables }]]) }
}

const renderItems = (pages: TakeawayPage[], languageCode: string, resolveScope: ResolveScope): ExportedSlide[] =>
  pages.map(({ name, layers, canvasSize, backgroundColor, backgroundEnabled }, index) => ({
    slideId: `takeaway-${index}`,
    slideNumber: index + 1,
    slideName: name,
    variantKey: getVariantKey(languageCode, carouselFormatId, 'main'),
    languageCode,
    layers,
    canvasSize,
    ...opaqueGround({ backgroundColor, backgroundEnabled }),
    resolveScope,
  }))

const downloadsTarget = (name: string) => resolvePdfSaveTarget(null, name)

async function renderTakeawayCarouselZip(name: string, items: ExportedSlide[], onProgress: Progress): Promise<void> {
  const choices = { format: 'png', quality: 100, scale: 1, transparent: false } as const
  const digits = Math.max(2, String(items.length).length)
  await saveArchive(await downloadsTarget(name), async (archive) => {
    for (const [index, item] of items.entries()) {
      onProgress(index, items.length, item.slideName)
      const { blob } = await makeSlideImage(item, 'title', choices, null)
      await archive.add(
        toSafeFileName(`${String(index + 1).padStart(digits, '0')} ${item.slideName}.png`, 'page'),
        blob,
      )
    }
    onProgress(items.length, items.length, '')
  })
}

/** Makes one of the three files of the open presentation, and puts it among the person's downloads. */
export async function runTakeaway(
  get: EditorGet,
  kind: TakeawayKind,
  request: TakeawayRequest,
  report: (status: string) => void,
): Promise<void> {
  get().saveCurrentLayersToVariant()
  const state = get()
  const language = state.availableLanguages[0]?.code ?? 'en'
  const stored = slidesForExport(state, state.activeFileId!).map(({ slide, slideNumber }) => ({
    ...slide,
    name: slide.name || `Slide ${slideNumber}`,
  }))
  const slides = stored.map((slide) =>
    takeawaySlide(state, slide, language, kind === 'carousel' ? carouselFormatId : slide.primaryFormatId),
  )
  const credits = collectRequiredCredits(stored)
  const content = { ...request, requiredCreditNotices: noticesOf(credits) }
  const pages = await buildTakeawayPages(content, slides, state.getActiveTheme()?.projectPath)
  const name = `${request.presentationName} Takeaway`
  if (kind === 'notes') {
    const notes = new Blob([buildTakeawayNotes(content, pages)], { type: 'text/markdown' })
    return saveExport(await downloadsTarget(`${name} Notes.md`), notes)
  }
  const items = renderItems(pages, language, scopeOf(request))
  const onProgress: Progress = (index, total, page) =>
    report(`Rendering ${kind === 'pdf' ? 'PDF' : 'carousel'} — ${page} (${Math.min(index + 1, total)}/${total})`)
  if (kind === 'carousel') return renderTakeawayCarouselZip(`${name} Carousel.zip`, items, onProgress)
  const { renderSlidesToPdf } = await import('../pdf/renderSlidesToPdf.ts')
  const creditFooterLines = buildCreditFooterLines(credits, (await loadLicenses()).ccli)
  const pdf = await renderSlidesToPdf(items, { scale: 1, creditFooterLines, onProgress })
  await saveExport(await downloadsTarget(`${name}.pdf`), pdf)
}
