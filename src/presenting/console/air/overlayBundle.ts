import { sameFormat } from '../../../model/canvasFormats.ts'
import type { StoredMotion } from '../../../hooks/editorStore/consoleRecords.ts'
import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { fitLayersToCanvas } from '../../../layers/fitLayers.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { Size } from '../../../layers/mask.ts'
import type { SlideRenderState } from '../../../layers/renderState.ts'
import { resolveLayersToLiteralRefs } from '../../../layers/resolvedState.ts'
import { textBuildTiming } from '../../../motion/buildTracks.ts'
import { resolveTextBuild } from '../../../motion/resolveTextBuild.ts'
import { resolveSlideTransition } from '../../../motion/resolveTransition.ts'
import { pickVariantEntry } from '../../../model/pickVariantEntry.ts'
import { resolveTextContent } from '../../../text/resolveText.ts'
import { valuesOfProject } from '../../../hooks/deck/deckMedia.ts'
import { consolePorts, type OverlayEntry } from '../ports.ts'
import type { HeskSlide } from '../../../model/records.ts'

const { getState } = useEditorStore

type DeckFields = Pick<EditorState, 'ovcActivePresentationFile' | 'ovcActivePresentationProjectPath'>
/** Those on air as they were last seen: they stay when another presentation is loaded. */
const onAir = new Map<string, OverlayEntry>()

/** What can be put over the slide, the presentation's own first. */
export function listOverlays({ ovcActivePresentationFile: deck, ovcActivePresentationProjectPath }: DeckFields) {
  const ofDeck = (deck?.slides ?? [])
    .filter(({ tier }) => tier === 'overlay')
    .map((slide): OverlayEntry => ({ slide, source: 'deck', projectPath: ovcActivePresentationProjectPath }))
  const {
    ovcActiveOverlayIds: active,
    ctrlOverlayLibrarySlides,
    ctrlOverlayLibraryPath,
    ctrlPouredOverlaySlides,
  } = getState()
  const added = (slides: readonly HeskSlide[], projectPath: string | null) =>
    slides.map((slide): OverlayEntry => ({ slide, source: 'added', projectPath }))
  const own = [
    ...ofDeck,
    ...added(ctrlOverlayLibrarySlides, ctrlOverlayLibraryPath),
    ...added(Object.values(ctrlPouredOverlaySlides), null),
  ]
  const all = [
    ...own,
    ...consolePorts.showControl.listOverlays(),
    ...consolePorts.audience.listOverlays(),
    ...active.flatMap((id) => onAir.get(id) ?? []),
  ]
  return all.filter(({ slide }, index) => all.findIndex((other) => other.slide.id === slide.id) === index)
}

function activeOverlays(): OverlayEntry[] {
  const state = getState()
  const known = state.ovcActiveOverlayIds.length ? listOverlays(state) : []
  const active = state.ovcActiveOverlayIds.flatMap((id) => known.find(({ slide }) => slide.id === id) ?? [])
  onAir.clear()
  for (const entry of active) onAir.set(entry.slide.id, entry)
  return active
}

/** To be taken up again after a crash of this page. Sessions and guests, and so their overlays, may be gone by then. */
export const overlaysToKeep = (): OverlayEntry[] =>
  activeOverlays().filter(({ slide, source, edit }) => source !== 'theme' && !edit && !isLeaving(slide.id))
const isLeaving = (slideId: string) => slideId in getState().ovcOverlayLeaving
export function takeUpOverlays(entries: readonly OverlayEntry[]): void {
  if (!entries.length) return
  for (const entry of entries) onAir.set(entry.slide.id, entry)
  useEditorStore.setState({ ovcActiveOverlayIds: entries.map(({ slide }) => slide.id) })
}

/** Each text carries its overlay's build: two overlays on air needn't move alike. */
function layersOf({ slide }: OverlayEntry, formatId: string, size?: Size): Layer[] {
  const variant = pickVariantEntry(slide, formatId)?.[1]
  const only = Array.isArray(slide.overlayFormats) ? (slide.overlayFormats as string[]) : []
  if (!variant || (only.length && !only.some((id) => sameFormat(id, formatId)))) return []
  const { layers, canvasSize, textBuild } = variant
  const fits = !size || !canvasSize || (canvasSize.width === size.width && canvasSize.height === size.height)
  return (fits ? layers : fitLayersToCanvas(layers, canvasSize, size))
    .filter(({ tier }) => tier !== 'background')
    .map((layer) => (layer.type === 'text' && textBuild && !layer.textBuild?.type ? { ...layer, textBuild } : layer))
}

function drawnLayersOf(entry: OverlayEntry, size: Size, formatId: string): Layer[] {
  const { primaryLanguage } = entry.slide
  const values = { ...valuesOfProject(entry.projectPath), activeLanguage: primaryLanguage, primaryLanguage }
  return resolveLayersToLiteralRefs(layersOf(entry, formatId, size), values)
}

/** The overlay shown last lies on top, however each counts its own layers. */
function stacked(sets: Layer[][]): Layer[] {
  let floor = 0
  return sets.flatMap((layers) => {
    const heights = layers.map(({ zIndex }) => zIndex)
    const lift = floor - Math.min(0, ...heights)
    floor = Math.max(0, ...heights) + lift + 1
    return lift ? layers.map((layer) => ({ ...layer, zIndex: layer.zIndex + lift })) : layers
  })
}

const units: Record<string, RegExp> = { line: /.+/g, word: /\S+/g, char: /\S/gu }
const unitsOf = (words: string, granularity: string): number => words.match(units[granularity] ?? /^/)?.length ?? 1

/** How long the words of these overlays take to leave; 0 when they go with the picture. */
export function overlayLeaveMs(slideIds: readonly string[]): number {
  const { ovcActiveFormatId, ctrlGlobalTextBuild: globalDefault } = getState()
  const texts = listOverlays(getState())
    .filter(({ slide }) => slideIds.includes(slide.id))
    .flatMap((entry) => layersOf(entry, ovcActiveFormatId))
    .filter((layer) => layer.type === 'text' && layer.visible)
  const lengths = texts.map((layer) => {
    const build = resolveTextBuild({ variant: layer, globalDefault })
    const count = unitsOf(resolveTextContent(layer.text?.content ?? ''), build.granularity)
    return build.out ? textBuildTiming(build, count).outEndMs : 0
  })
  return Math.ceil(Math.max(0, ...lengths))
}

let askedTransition: StoredMotion | undefined
/** For the next change of the overlays; nothing takes the usual one. */
export const setOverlayTransition = (transition: StoredMotion | undefined): void => void (askedTransition = transition)

/** The overlay of the newest reaction: it stays on, and only its sign leaves. */
export const REACTION_OVERLAY_ID = 'ov-reaction-overlay'

/** The state with the overlays that are on now, in place of those that it had. */
export function withOverlays(given: SlideRenderState, formatId: string): SlideRenderState {
  const { overlayLayers: _layers, overlayLeave: _leave, overlayTextBuild: _build, ...state } = given
  const { ovcOverlayLeaving, ctrlGlobalTransitions, ctrlGlobalTextBuild, ...current } = getState()
  const reactionLeave = current.ovcReactionLeaveStartAtHostMs
  const active = activeOverlays()
  const sets = active.map((entry) => drawnLayersOf(entry, state, formatId))
  const entries = active.flatMap(({ slide: { id: slideId } }, index) => {
    const ownLeave = slideId === REACTION_OVERLAY_ID ? reactionLeave : null
    const startAtHostMs = ovcOverlayLeaving[slideId]?.startAtHostMs ?? ownLeave
    return startAtHostMs === null ? [] : [{ slideId, layerIds: sets[index]!.map(({ id }) => id), startAtHostMs }]
  })
  const overlayLayers = stacked(sets)
  return {
    ...state,
    overlayMotion: resolveSlideTransition({ globalDefault: askedTransition ?? ctrlGlobalTransitions.overlay }),
    ...(overlayLayers.length > 0 && {
      overlayLayers,
      overlayTextBuild: resolveTextBuild({ globalDefault: ctrlGlobalTextBuild }),
    }),
    ...(entries.length > 0 && { overlayLeave: { entries } }),
  }
}
