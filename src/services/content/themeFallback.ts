import { loadProjectSlides } from '../projectFolder/project/folderReaders.ts'
import { intentClassOf, type VariantEntry } from '../../content/fallback/ownVariants.ts'
import { fillStageValues } from '../../content/fallback/stageValues.ts'
import { chooseTemplate, synthesizeVariant, type TemplateWish } from '../../content/fallback/synthesize.ts'
import type { ThemeStyle } from '../../content/layouts/style.ts'
import { hasWords } from '../../content/pour/carryText.ts'
import { keepSongLinesWhole } from '../../content/songs/wholeLines.ts'
import { resolveColorRef, resolveValueRef, type ResolverContext } from '../../fills/resolveValue.ts'
import { buildFailSafeTemplates, stageStyle } from '../../layers/templates/builtInThemes.ts'
import type { TemplateSlide } from '../../layers/templates/lendTemplate.ts'
import { resolveLayerAssetSources } from '../projectFolder/assets/assetRefs.ts'
import { findSlideGroup, loadSlideGroups } from '../projectFolder/library/slideGroups.ts'
import type { CanvasFormat } from '../../model/canvasFormats.ts'
import { isRecord } from '../../model/equality.ts'
import type { HeskSlide, StoreSlide } from '../../model/records.ts'
import { getPrimaryKey } from '../../model/variantKeys.ts'
import { withVariantLayers } from '../../model/variantLayers.ts'
import type { FormatRequest, VariantResolution } from './formatFallback.ts'
import { pickOptions } from './templateChoice.ts'
import { ensurePourFontsReady, laidOutHeight, textEngine } from './textEngine.ts'

type Templates = readonly TemplateSlide[]
const lastLoaded = new Map<string, StoreSlide[]>()

/** A theme whose folder goes away in the middle of a service goes on as it was. */
async function loadFallbackThemeTemplates({
  id,
  projectPath,
}: {
  id: string
  projectPath: string
}): Promise<StoreSlide[] | null> {
  const slides = await loadProjectSlides(projectPath).catch((error: unknown) => {
    console.warn('[format-fallback] theme template load failed — program default takes over:', error)
    return []
  })
  if (slides.length) lastLoaded.set(id, slides)
  else if (lastLoaded.has(id))
    console.warn('[format-fallback] theme project unreadable this render — reusing last successful load', {
      themeProjectId: id,
    })
  else console.warn('[format-fallback] theme project not found — program default takes over', { themeProjectId: id })
  return lastLoaded.get(id) ?? null
}

/** Slides and lists of templates are never changed in place, so what was made from them holds as long as they live. */
const made = new WeakMap<HeskSlide, WeakMap<Templates, Map<string, Promise<VariantResolution | null>>>>()
function once(wish: TemplateWish, templates: Templates, make: () => Promise<VariantResolution | null>) {
  const { slide, format, stageTemplateId, groupTemplateId, mayCrossIntent } = wish
  if (!made.has(slide)) made.set(slide, new WeakMap())
  const known = made.get(slide)!.get(templates) ?? new Map<string, Promise<VariantResolution | null>>()
  made.get(slide)!.set(templates, known)
  const key = [
    format.id,
    format.width,
    format.height,
    format.intent,
    stageTemplateId,
    groupTemplateId,
    mayCrossIntent,
  ].join('|')
  if (!known.has(key)) known.set(key, make())
  return known.get(key)!
}

async function synthesizeVariantFromTemplates(
  templates: Templates,
  wish: TemplateWish,
  deck: readonly HeskSlide[],
  themePath?: string,
): Promise<VariantResolution | null> {
  const { slide, format, stageTemplateId } = wish
  if (stageTemplateId && !templates.some(({ id }) => id === stageTemplateId)) {
    const notice = '[format-fallback] stage layout ref not in theme templates — falling back to role default'
    console.warn(notice, { slideId: slide.id, stageTemplateSlideId: stageTemplateId })
  }
  const chosen = chooseTemplate(templates, wish)
  if (!chosen) return null
  const layers = themePath ? await resolveLayerAssetSources(chosen.template.layers, themePath) : chosen.template.layers
  const template = withVariantLayers(chosen.template, getPrimaryKey(chosen.template), layers)
  await ensurePourFontsReady([template])
  const templateRole = template.designRole ?? null
  const { variantKey, variant } = synthesizeVariant(template, wish, textEngine)
  return {
    variantKey,
    variant: { ...variant, layers: keepSongLinesWhole(variant.layers, deck, textEngine.measure) },
    source: themePath ? 'theme' : 'program-default',
    templateSlideId: template.id,
    templateName: template.name,
    templateRole,
    ...(chosen.crossesIntent && { intentFallback: { wantedIntent: format.intent, templateRole } }),
  }
}

/** An empty card would stand on the stream for a slide that is meant to show nothing, or only a picture. */
const hasNothingToBroadcast = ({ intent }: CanvasFormat, { variant }: VariantEntry) =>
  intentClassOf(intent) === 'broadcast' && !variant.layers.some(hasWords)

export async function resolveThemeFallbackVariant(
  request: FormatRequest,
  format: CanvasFormat,
  source: VariantEntry,
): Promise<VariantResolution | null> {
  const { slide, file, theme } = request
  const templates =
    theme?.projectPath && !hasNothingToBroadcast(format, source) ? await loadFallbackThemeTemplates(theme) : null
  if (!theme || !templates) return null
  const intent = intentClassOf(format.intent)
  const chosen = intent === 'stage' ? (slide.stageTemplateRef ?? file.presentationSettings?.['stageTemplateRef']) : null
  const wish: TemplateWish = {
    slide,
    source,
    format,
    stageTemplateId: isRecord(chosen) && typeof chosen['slideId'] === 'string' ? chosen['slideId'] : undefined,
    groupTemplateId: theme.groupTemplates?.[slide.groupId ?? '']?.slideId,
    mayCrossIntent: intent === 'audience' || (intent === 'stage' && request.screenThemeOverride === true),
    pickOptions: { ...pickOptions, noLastResort: true, terminalRoles: intent === 'stage' ? ['generic'] : [] },
  }
  return once(wish, templates, () => synthesizeVariantFromTemplates(templates, wish, file.slides, theme.projectPath))
}

/** The style in the colours and the font of the active brand. */
function applyBrandKitToStyle(style: ThemeStyle, values: ResolverContext): ThemeStyle {
  const color = (token: 'background' | 'text' | 'accent') =>
    resolveColorRef({ brandRole: `colors.${token}` }, style[token], values)
  const font = resolveValueRef({ brandRole: 'fonts.heading' }, values)
  const family = isRecord(font) && typeof font['family'] === 'string' ? font['family'] : style.fontBody
  return {
    background: color('background'),
    text: color('text'),
    accent: color('accent'),
    fontTitle: family,
    fontSubtitle: family,
    fontBody: family,
  }
}

const maxFailSafeSets = 8
const failSafeSets = new Map<string, Templates>()
export async function fromFailSafe(
  request: FormatRequest,
  format: CanvasFormat,
  source: VariantEntry,
): Promise<VariantResolution | null> {
  if (hasNothingToBroadcast(format, source)) return null
  const style = applyBrandKitToStyle(stageStyle, request.values ?? {})
  const key = JSON.stringify([format, style])
  if (!failSafeSets.has(key) && failSafeSets.size >= maxFailSafeSets) failSafeSets.clear()
  if (!failSafeSets.has(key)) failSafeSets.set(key, buildFailSafeTemplates([format], style))
  const templates = failSafeSets.get(key)!
  const wish = { slide: request.slide, source, format, pickOptions }
  return once(wish, templates, () => synthesizeVariantFromTemplates(templates, wish, request.file.slides))
}

export async function withStageValues(found: VariantResolution, request: FormatRequest): Promise<VariantResolution> {
  const { slide, file } = request
  await loadSlideGroups().catch(() => {})
  const coming =
    request.following ?? file.slides.filter(({ order }) => order > slide.order).sort((a, b) => a.order - b.order)
  const following = coming.filter(({ tier }) => tier !== 'overlay')
  const groupName = (id: string | undefined) => findSlideGroup(id)?.name
  const layers = fillStageValues(found.variant.layers, {
    slide,
    following,
    groupName,
    engine: textEngine,
    heightOf: laidOutHeight,
  })
  return { ...found, variant: { ...found.variant, layers } }
}
