import type {
  CarriedBackground,
  LiveSlide,
  StoredMotion,
  VariantSource,
} from '../../../hooks/editorStore/consoleRecords.ts'
import type { EditorState } from '../../../hooks/editorStore/state.ts'
import type { Fill } from '../../../fills/fill.ts'
import { slideBuildStepCount } from '../../../layers/buildSteps.ts'
import { getLayerFills } from '../../../layers/fillLists.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { Size } from '../../../layers/mask.ts'
import type { SlideRenderState } from '../../../layers/renderState.ts'
import type { ResolvedTextBuild, ResolvedTransition } from '../../../motion/resolved.ts'
import { resolveTextBuild } from '../../../motion/resolveTextBuild.ts'
import { resolveSlideTransition } from '../../../motion/resolveTransition.ts'
import { variantBackgroundEnabled } from '../../../previews/stillStamps.ts'
import { pickVariantEntry } from '../../../model/pickVariantEntry.ts'
import type { HeskFile, HeskSlide, HeskSlideVariant } from '../../../model/records.ts'
import { getVariantKey } from '../../../model/variantKeys.ts'
import { normalizePresentationSettings } from '../../../model/presentationSettings.ts'

type FileLike = Partial<Pick<HeskFile, 'id' | 'defaultSize' | 'presentationSettings'>>
export interface OverlayBundle {
  layers: Layer[]
  motion?: ResolvedTransition
  build?: ResolvedTextBuild
}

/** What a slide hands on to those that have no background of their own. */
export function backgroundOf(
  slide: HeskSlide,
  place: Pick<LiveSlide, 'formatId' | 'projectPath'> & { file?: HeskFile },
): CarriedBackground {
  const variant = pickVariantEntry(slide, place.formatId)?.[1]
  const layer = variant?.layers.find(({ tier }) => tier === 'background')
  return layer
    ? { layer, canvasSize: variant!.canvasSize, projectPath: place.projectPath, fileId: place.file?.id }
    : null
}

/** True when nothing would show through the slide's own colour: its words were made to be read on that. */
export function hasOpaqueGround(slide: HeskSlide, { file, formatId }: Pick<LiveSlide, 'file' | 'formatId'>): boolean {
  const variant = pickVariantEntry(slide, formatId)?.[1]
  if (
    !variant ||
    !variantBackgroundEnabled(variant, file.presentationSettings?.backgroundEnabled as boolean | undefined)
  )
    return false
  return /^(#([\da-f]{3}f?|[\da-f]{6}(ff)?)$|rgb\()/i.test(variant.backgroundColor ?? '')
}

/** Below everything, also when it comes from a slide that counted its layers otherwise. */
function withBackground(layers: readonly Layer[], background: Layer | null): Layer[] {
  const others = layers.filter((layer) => layer.tier !== 'background')
  if (!background) return others
  const lowest = Math.min(...others.map(({ zIndex }) => zIndex))
  return [background.zIndex < lowest ? background : { ...background, zIndex: lowest - 1 }, ...others]
}

const overlayFields = (overlay: OverlayBundle | null | undefined): Partial<SlideRenderState> => ({
  ...(overlay?.layers.length && { overlayLayers: overlay.layers }),
  ...(overlay?.motion && { overlayMotion: overlay.motion }),
  ...(overlay?.build && { overlayTextBuild: overlay.build }),
})

function sizeOf(...sizes: (Partial<Size> | undefined)[]): Size {
  const first = (side: keyof Size, otherwise: number) => sizes.find((size) => size?.[side])?.[side] ?? otherwise
  return { width: first('width', 1920), height: first('height', 1080) }
}

/** A slide's own background reaches outputs only as the carried one. */
export function buildRenderStateFromVariant(
  variant: HeskSlideVariant,
  file: FileLike,
  carriedBackground: Layer | null,
  slideId: string | null,
  globalTransition: StoredMotion | null,
  overlay?: OverlayBundle | null,
  globalBackgroundTransition?: StoredMotion | null,
  ownerProjectPath?: string | null,
  globalTextBuild?: StoredMotion | null,
): SlideRenderState {
  const settings = normalizePresentationSettings(file.presentationSettings)
  const keeps = { keepLiveVideoPlaying: settings['keepLiveVideoPlaying'] === true }
  const presentationDefault = settings['defaultTransition'] as StoredMotion | undefined
  const isOn = settings['backgroundEnabled'] as boolean | undefined
  return {
    layers: withBackground(variant.layers ?? [], carriedBackground),
    backgroundColor: variant.backgroundColor ?? null,
    backgroundEnabled: variantBackgroundEnabled(variant, isOn),
    backgroundUrl: null,
    ...sizeOf(variant.canvasSize, file.defaultSize),
    slideKey: `${file.id || 'pres'}:${slideId || 'slide'}`,
    motion: resolveSlideTransition({ variant, presentationDefault, globalDefault: globalTransition, ...keeps }),
    backgroundMotion: resolveSlideTransition({ globalDefault: globalBackgroundTransition, ...keeps }),
    textBuild: resolveTextBuild({
      variant,
      presentationDefault: settings['defaultTextBuild'] as StoredMotion | undefined,
      globalDefault: globalTextBuild,
    }),
    ...overlayFields(overlay),
    ...(ownerProjectPath && { ownerProjectPath }),
  }
}

type LiveFields = Pick<
  EditorState,
  'ovcLiveSlide' | 'ovcActivePresentationFile' | 'ctrlActiveRenderState' | 'ctrlGlobalTransitions'
>
/** What outputs show after a clear: the layers given, or nothing. */
export function buildClearedRenderState(
  state: LiveFields,
  layers: Layer[],
  overlay?: OverlayBundle | null,
): SlideRenderState {
  const deck: FileLike | null = state.ovcLiveSlide?.file ?? state.ovcActivePresentationFile
  const settings = normalizePresentationSettings(deck?.presentationSettings)
  const keeps = { keepLiveVideoPlaying: settings['keepLiveVideoPlaying'] === true }
  const { slide, background } = state.ctrlGlobalTransitions
  return {
    layers,
    backgroundColor: null,
    backgroundEnabled: false,
    backgroundUrl: null,
    ...sizeOf(state.ctrlActiveRenderState, deck?.defaultSize),
    slideKey: `${deck?.id || 'pres'}:cleared`,
    motion: resolveSlideTransition({
      presentationDefault: settings['defaultTransition'] as StoredMotion | undefined,
      globalDefault: slide,
      ...keeps,
    }),
    backgroundMotion: resolveSlideTransition({ globalDefault: background, ...keeps }),
    ...overlayFields(overlay),
  }
}

/** The same for paired screens, which take files. */
export function buildClearedDeck(
  formatId: string,
  canvasSize: Size,
  layers: Layer[],
): { slide: HeskSlide; file: HeskFile } {
  const now = new Date().toISOString()
  const slide: HeskSlide = {
    id: 'cleared',
    name: 'Cleared',
    order: 0,
    primaryLanguage: 'en',
    primaryFormatId: formatId,
    variants: {
      [getVariantKey('en', formatId, 'main')]: {
        canvasSize,
        layers,
        ...(!layers.length && { backgroundColor: '#000000' }),
      },
    },
  }
  const file: HeskFile = {
    heskVersion: 1,
    id: 'cleared',
    name: 'Cleared',
    type: 'presentation',
    createdAt: now,
    updatedAt: now,
    languages: ['en'],
    formats: [formatId],
    defaultSize: canvasSize,
    slides: [slide],
  }
  return { slide, file }
}

export const slideOfLive = (live: LiveSlide): HeskSlide | undefined =>
  live.file.slides.find((slide) => slide.id === live.slideId)

/** The presses after which a slide shows everything; 0 for one that comes all at once. */
export const countBuildSteps = (slide: HeskSlide, formatId: string): number =>
  slideBuildStepCount(pickVariantEntry(slide, formatId)?.[1].layers ?? [])

const videoIds = (layer: Layer): string[] =>
  [...getLayerFills(layer), ...((layer.fills ?? []) as Fill[])]
    .filter((fill) => fill.type === 'video' && fill.id)
    .map((fill) => fill.id)

/** The media that the picture on program holds. */
export function collectLiveMediaIds(state: {
  ovcLiveSlide: LiveSlide | null
  ovcLiveBackground: CarriedBackground
}): Set<string> {
  const { ovcLiveSlide: live, ovcLiveBackground: carried } = state
  const slide = live && slideOfLive(live)
  const layers = slide ? (pickVariantEntry(slide, live.formatId)?.[1].layers ?? []) : []
  const all = live && carried ? [...layers, carried.layer] : layers
  return new Set(
    all.flatMap((layer) => [...videoIds(layer), ...(layer.tier === 'background' ? [`bg-${layer.id}`] : [])]),
  )
}

export interface FormatFallback {
  label: string
  detail: string
  warning: boolean
}
const fallbacks: Partial<Record<VariantSource, FormatFallback>> = {
  reformat: { label: 'Reformatted', detail: 'Your design, reflowed to this format', warning: false },
  theme: { label: 'Theme fallback', detail: 'Synthesized from theme', warning: false },
  'program-default': { label: 'Failsafe theme', detail: 'Failsafe theme render', warning: false },
  primary: { label: 'Showing primary', detail: 'No variant for this format — showing primary', warning: true },
}
/** Tells how a format's picture came about; null for one that somebody made. */
export const describeFormatFallback = (source: VariantSource): FormatFallback | null => fallbacks[source] ?? null
