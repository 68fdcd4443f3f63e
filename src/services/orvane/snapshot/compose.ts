import { rollUpCredits } from '../../../content/credits.ts'
import { resolveArrangementSlides } from '../../../content/songs/arrangements.ts'
import { createFill } from '../../../fills/createFill.ts'
import { resolveColorRef } from '../../../fills/resolveValue.ts'
import { slideBuildStepCount } from '../../../layers/buildSteps.ts'
import { coverCanvas, fitLayersToCanvas } from '../../../layers/fitLayers.ts'
import { stripLayerAnimations } from '../../../layers/layerAnimations.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { Size } from '../../../layers/mask.ts'
import type { TextBuildRecord } from '../../../motion/resolveTextBuild.ts'
import { getCanvasFormat, normalizeFormatId } from '../../../model/canvasFormats.ts'
import { formatIdOfVariantKey } from '../../../model/formatLists.ts'
import { pickVariantEntry } from '../../../model/pickVariantEntry.ts'
import { normalizePresentationSettings, resolveAttendeeBrowseMode } from '../../../model/presentationSettings.ts'
import type { HeskFile, HeskSlide, HeskSlideVariant } from '../../../model/records.ts'
import { variantBackgroundEnabled } from '../../../previews/stillStamps.ts'
import { getVariantKey, parseVariantKey } from '../../../model/variantKeys.ts'
import { adaptLayerForPhones, applyBackgroundMotionMode, stripEditorOnlyFields } from './adaptation.ts'
import { bakeLayerBindings, type BindingSources } from './plainValues.ts'
import { DEFAULT_SCREEN_FORMAT_ID, type LiveSnapshot, type SnapshotSlide, type SnapshotVariant } from './records.ts'
import { canvasOf, listVariants, withWarnings } from './variants.ts'
import { validateSnapshotLayer } from './warnings.ts'

const STROKE_SPEC_VERSION = 1

interface Visibility {
  showBackgrounds: boolean
  showOverlays: boolean
  showAnimations: boolean
}
export interface ComposeInput extends Omit<BindingSources, 'slides'> {
  activePresentation: HeskFile
  phoneFormatId: string
  runtimeScreenFormatIds?: readonly string[]
  /** The background that came from another presentation, and the slide on which the operator cleared it. */
  liveBackground?: { carried: Layer | null; clearedOnSlideId: string | null }
  /** A slide that takes over no background from those before it. */
  endsBackground?: (slide: HeskSlide) => boolean
  backgroundMotionByFormat?: Record<string, string>
  visibilityOf?: (formatId: string) => Visibility
  globalTextBuild?: TextBuildRecord | null
  arrangementName?: string | undefined
}

const everything: Visibility = { showBackgrounds: true, showOverlays: true, showAnimations: true }
const isBackground = ({ tier }: Layer) => tier === 'background'
const sizeOfFormat = ({ activePresentation: presentation }: ComposeInput, formatId: string) =>
  canvasOf({ formats: presentation.availableFormats ?? [] }, formatId)
const isStage = ({ activePresentation: presentation }: ComposeInput, formatId: string) =>
  formatId.startsWith('stage@') || getCanvasFormat(formatId, presentation.availableFormats)?.intent === 'stage'
const liveFormats = ({ phoneFormatId, runtimeScreenFormatIds = [] }: ComposeInput) => [
  phoneFormatId,
  ...runtimeScreenFormatIds,
]
const sentFormats = (input: ComposeInput) => [...new Set([...liveFormats(input), DEFAULT_SCREEN_FORMAT_ID])]
const visibilityOf = (input: ComposeInput, formatId: string) =>
  (!isStage(input, formatId) && input.visibilityOf?.(formatId)) || everything

/** The steps that every list of layers takes on its way out. */
function deliverable(input: ComposeInput, slide: HeskSlide, key: string, layers: readonly Layer[]): Layer[] {
  const { activePresentation: presentation, scope, phoneFormatId, backgroundMotionByFormat } = input
  const formatId = formatIdOfVariantKey(key)
  const { primaryLanguage } = slide
  const values = {
    ...input.values,
    primaryLanguage,
    activeLanguage: parseVariantKey(key)?.languageCode ?? primaryLanguage,
  }
  const movesAsAsked = liveFormats(input).includes(formatId) && !isStage(input, formatId)
  const plain = applyBackgroundMotionMode(
    bakeLayerBindings(layers, { values, scope, slides: presentation.slides }),
    movesAsAsked ? backgroundMotionByFormat?.[formatId] : undefined,
  )
  const adapted = formatId === phoneFormatId ? plain.flatMap(adaptLayerForPhones) : plain.map(stripEditorOnlyFields)
  if (visibilityOf(input, formatId).showAnimations) return adapted
  return stripLayerAnimations(adapted).map(({ textBuild: _build, ...layer }) => layer)
}

/** Receivers know no defaults: each text carries its build. An overlay has only its own. */
function withTextBuilds(
  { activePresentation: presentation, globalTextBuild }: ComposeInput,
  slide: HeskSlide,
  variant: HeskSlideVariant,
) {
  const presentationDefault = presentation.presentationSettings?.['defaultTextBuild'] as TextBuildRecord | undefined
  const defaults = slide.tier === 'overlay' ? [] : [presentationDefault, globalTextBuild]
  const textBuild = [variant.textBuild, ...defaults].find((build) => build?.type) as TextBuildRecord | undefined
  if (!textBuild || textBuild.type === 'none') return variant.layers
  return variant.layers.map((layer) =>
    layer.type === 'text' && !layer.textBuild?.type ? { ...layer, textBuild } : layer,
  )
}

/** The slide whose background goes on showing, or the one that came from before the presentation. */
type Carry = HeskSlide | Layer | null
function carriedLayer(carry: Carry, formatId: string, size: Size): Layer | undefined {
  if (!carry) return undefined
  if (!('variants' in carry)) return coverCanvas(carry, size)
  const variant = pickVariantEntry(carry, formatId)?.[1]
  const own = variant?.canvasSize.width === size.width && variant.canvasSize.height === size.height
  const layer = variant?.layers.find(isBackground) ?? pickVariantEntry(carry)?.[1].layers.find(isBackground)
  return layer && (own && variant.layers.includes(layer) ? layer : coverCanvas(layer, size))
}

/** A variant travels without its colour: it becomes a layer, or dark words on white would stand on black. */
function colorPlate(input: ComposeInput, slide: HeskSlide, variant: HeskSlideVariant, size: Size): Layer | undefined {
  const isOn = variantBackgroundEnabled(
    variant,
    input.activePresentation.presentationSettings?.['backgroundEnabled'] as boolean,
  )
  const color = resolveColorRef(variant.backgroundColorRef, variant.backgroundColor ?? '', input.values)
  if (!isOn || !color || /^(#0{3}|#0{6}(ff)?|transparent)$/i.test(color)) return undefined
  const id = `${slide.id}-color`
  const shape = { type: 'rect', fills: [{ ...createFill('color', { color }), id }] }
  const pose = { x: 0, y: 0, ...size, rotation: 0, opacity: 1, visible: true, locked: true, zIndex: 0 }
  return { id, type: 'shape', name: 'Background colour', tier: 'background', ...pose, shape }
}

function composeVariant(input: ComposeInput, slide: HeskSlide, key: string, carry: Carry): SnapshotVariant {
  const variant = slide.variants[key]!
  const formatId = formatIdOfVariantKey(key)
  const size = sizeOfFormat(input, formatId)
  const { showBackgrounds, showOverlays } = visibilityOf(input, formatId)
  const all = withTextBuilds(input, slide, variant)
  const words = all.filter(({ tier }) => tier !== 'background' && tier !== 'overlay')
  const isCleared = slide.id === input.liveBackground?.clearedOnSlideId
  const own = isCleared ? [] : all.filter(isBackground)
  const carried = own.length || isCleared || isStage(input, formatId) ? undefined : carriedLayer(carry, formatId, size)
  const backgrounds = [colorPlate(input, slide, variant, size), carried, ...own].filter((layer) => layer !== undefined)
  const lowest = Math.min(0, ...words.map(({ zIndex }) => zIndex))
  const below = showBackgrounds && liveFormats(input).includes(formatId) ? backgrounds : []
  const stacked = below.map((layer, index) => ({ ...layer, zIndex: lowest - below.length + index }))
  const overlayLayers = showOverlays
    ? deliverable(
        input,
        slide,
        key,
        all.filter(({ tier }) => tier === 'overlay'),
      )
    : []
  return {
    layers: deliverable(input, slide, key, [...stacked, ...words]),
    ...(overlayLayers.length > 0 && { overlayLayers }),
    ...(variant.transition && { transition: variant.transition }),
  }
}

const sentKeys = (input: ComposeInput, slide: HeskSlide) =>
  Object.keys(slide.variants).filter(
    (key) => parseVariantKey(key) && sentFormats(input).includes(formatIdOfVariantKey(key)),
  )

function composeSlides(input: ComposeInput, slides: HeskSlide[]): SnapshotSlide[] {
  let carry: Carry = input.liveBackground?.carried ?? null
  return slides.map((slide) => {
    if (Object.values(slide.variants).some(({ layers }) => layers.some(isBackground))) carry = slide
    else if (input.endsBackground?.(slide)) carry = null
    const variants = sentKeys(input, slide).map((key) => [key, composeVariant(input, slide, key, carry)] as const)
    if (slide.id === input.liveBackground?.clearedOnSlideId) carry = null
    const creditsRollup = rollUpCredits(slide)
    const buildSteps = slideBuildStepCount(pickVariantEntry(slide)?.[1].layers ?? [])
    return {
      id: slide.id,
      name: slide.name,
      variants: Object.fromEntries(variants),
      ...(creditsRollup.length > 0 && { creditsRollup }),
      ...(buildSteps > 0 && { buildSteps }),
    }
  })
}

/** An overlay that is barred from a format has an empty variant there, or receivers would take another. */
function composeOverlay(input: ComposeInput, slide: HeskSlide): SnapshotSlide {
  const only = Array.isArray(slide.overlayFormats) ? (slide.overlayFormats as string[]).map(normalizeFormatId) : []
  const variants = sentFormats(input).flatMap((formatId): [string, SnapshotVariant][] => {
    const main = getVariantKey(slide.primaryLanguage || 'en', formatId, 'main')
    const best = pickVariantEntry(slide, formatId)?.[1]
    if (!best || !visibilityOf(input, formatId).showOverlays) return []
    if (only.length && !only.includes(formatId)) return [[main, { layers: [] }]]
    const stored = sentKeys(input, slide).filter((key) => formatIdOfVariantKey(key) === formatId)
    return [...new Set([main, ...stored])].map((key) => {
      const variant = slide.variants[key] ?? best
      const own = withTextBuilds(input, slide, variant).filter((layer) => !isBackground(layer))
      const fitted = fitLayersToCanvas(own, variant.canvasSize, sizeOfFormat(input, formatId))
      const { transition } = variant
      return [key, { layers: deliverable(input, slide, key, fitted), ...(transition && { transition }) }]
    })
  })
  return { id: slide.id, name: slide.name, variants: Object.fromEntries(variants) }
}

/** Never changes what it is given. */
export function composeLiveSnapshot(input: ComposeInput): LiveSnapshot {
  const { activePresentation: presentation, phoneFormatId, arrangementName } = input
  const regular = presentation.slides.filter(({ tier }) => tier !== 'overlay')
  const overlays = presentation.slides.filter(({ tier }) => tier === 'overlay')
  const playOrder = resolveArrangementSlides(regular, presentation.arrangements, arrangementName).map(({ id }) => id)
  const settings = normalizePresentationSettings(presentation.presentationSettings)
  const attendeeBrowse = resolveAttendeeBrowseMode(settings)
  const snapshot: LiveSnapshot = {
    phoneFormatId,
    formats: sentFormats(input).flatMap((id) => getCanvasFormat(id, presentation.availableFormats) ?? []),
    slides: composeSlides(input, regular),
    strokeSpecVersion: STROKE_SPEC_VERSION,
    ...(overlays.length > 0 && { overlaySlides: overlays.map((slide) => composeOverlay(input, slide)) }),
    ...(playOrder.join() !== regular.map(({ id }) => id).join() && { playOrder }),
    ...(settings.trivia && { trivia: settings.trivia }),
    ...(attendeeBrowse !== 'off' && { attendeeBrowse }),
  }
  // A background that is carried on is named once, with the slide that brings it.
  const named = new Set<string>()
  const warnings = listVariants(snapshot).flatMap(({ slide, key, formatId, variant }) =>
    [...variant.layers, ...(variant.overlayLayers ?? [])].flatMap((layer) => {
      if (formatId !== phoneFormatId || (isBackground(layer) && named.has(layer.id))) return []
      named.add(layer.id)
      return validateSnapshotLayer(layer, slide.id, key)
    }),
  )
  return withWarnings(snapshot, warnings)
}
