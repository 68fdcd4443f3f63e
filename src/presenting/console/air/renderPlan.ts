import type {
  CarriedBackground,
  LayerTargets,
  OutputDestination,
  PlaylistThemes,
  RenderSource,
  RenderTemplateInfo,
  StoredMotion,
  VariantSource,
} from '../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { coverCanvas } from '../../../layers/fitLayers.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { SlideRenderState } from '../../../layers/renderState.ts'
import { resolveRenderStateSwatches } from '../../../layers/resolvedState.ts'
import { cutTransition } from '../../../motion/resolved.ts'
import { pickVariantEntry } from '../../../model/pickVariantEntry.ts'
import type { HeskFile, HeskSlide } from '../../../model/records.ts'
import { parseVariantKey } from '../../../model/variantKeys.ts'
import { valuesOfProject } from '../../../hooks/deck/deckMedia.ts'
import { creditOfProject, withCredit } from '../../../hooks/deck/projectCredit.ts'
import { allContent, applyDestinationLayerVisibility } from '../outputs/contentFlags.ts'
import { formatThemeKey } from '../outputs/destinationFormat.ts'
import {
  armedOnBus,
  groupDestinationsByRender,
  isServedByBus,
  resolveRenderTarget,
  targetKey,
  type DestinationRenderGroup,
  type RenderTarget,
  type TargetContext,
} from '../outputs/renderGroups.ts'
import { consolePorts } from '../ports.ts'
import { withOverlays } from './overlayBundle.ts'
import { backgroundOf, buildClearedRenderState, buildRenderStateFromVariant } from './renderStates.ts'
import { resolveShownVariant, themeIdFor, type ShownVariant } from './shownVariant.ts'
import { withShownSlides } from '../../../previews/shownSlides.ts'

const { getState } = useEditorStore

/** What is to be shown. Without a slide: the background alone, or nothing. */
export interface Picture {
  slide: HeskSlide | null
  /** What comes after it, for the stage; without it, as in the file. */
  following?: HeskSlide[]
  file: HeskFile | null
  carried: CarriedBackground
  formatId: string
  projectPath: string | null
  themes?: PlaylistThemes
  buildStep?: number | null
  /** Only this bus shows it; else all that follow the program. */
  busId?: string | null
  busTransition?: StoredMotion | undefined
}
export interface RenderPlan {
  picture: Picture
  armed: OutputDestination[]
  groups: DestinationRenderGroup[]
  formatByDest: ReadonlyMap<string, DestinationRenderGroup>
  /** The renderers that show it, by their ids. */
  targetBySource: ReadonlyMap<string, RenderTarget>
  programTarget: RenderTarget
  /** Made once for each target, however many outputs share it; with the overlays that are on when it is ready. */
  renderStateFor: (target: RenderTarget) => Promise<SlideRenderState | null>
  renderProgramState: () => Promise<SlideRenderState | null>
  /** These three fill as states are made. */
  themeIds: Set<string | null>
  renderFormatSources: Record<string, VariantSource>
  renderTemplateInfo: Record<string, RenderTemplateInfo>
}

function contextOf({ file, formatId }: Picture): TargetContext {
  const { activeThemeId, ovcActiveLayersAction: action } = getState()
  const ofAction = action && action.fileId === (file?.id ?? null) ? action.targets : null
  return {
    activeFormatId: formatId,
    fileFormats: file?.availableFormats,
    workspaceActiveThemeId: activeThemeId,
    wishes: [file?.presentationSettings?.['layers'] as LayerTargets | undefined, ofAction],
  }
}

/** It may come from a slide of another shape. */
function backgroundFor(carried: CarriedBackground, size: { width: number; height: number }): Layer | null {
  if (!carried) return null
  const { layer, canvasSize = size } = carried
  return canvasSize.width === size.width && canvasSize.height === size.height ? layer : coverCanvas(layer, size)
}

/** An output that is switched on later shows it as far on as the others do. */
const backgroundSince = ({ carried }: Picture): Pick<SlideRenderState, 'backgroundSince'> =>
  carried?.since !== undefined ? { backgroundSince: carried.since } : {}

function clearedState(picture: Picture, target: RenderTarget): SlideRenderState {
  const cleared = buildClearedRenderState(getState(), [])
  const { width, height } = target.format ?? cleared
  const background = backgroundFor(picture.carried, { width, height })
  const layers = background ? [background] : []
  const state = { ...cleared, ...backgroundSince(picture), width, height, layers }
  return resolveRenderStateSwatches(state, valuesOfProject(picture.projectPath))
}

function renderHeskPresentationSlide(
  picture: Picture,
  slide: HeskSlide,
  file: HeskFile,
  shown: ShownVariant,
): SlideRenderState {
  const { ctrlGlobalTransitions: transitions, ctrlGlobalTextBuild } = getState()
  const { transition, textBuild } = pickVariantEntry(slide, picture.formatId)?.[1] ?? {}
  // What was made for another screen moves as the slide does.
  const lent = shown.source === 'authored' ? {} : { ...(transition && { transition }), ...(textBuild && { textBuild }) }
  const variant = { ...lent, ...shown.variant }
  return buildRenderStateFromVariant(
    variant,
    file,
    backgroundFor(picture.carried, variant.canvasSize ?? file.defaultSize),
    slide.id,
    picture.busTransition ?? transitions.slide,
    null,
    transitions.background,
    picture.projectPath,
    ctrlGlobalTextBuild,
  )
}

type Notes = Pick<RenderPlan, 'themeIds' | 'renderFormatSources' | 'renderTemplateInfo'>
async function makeState(picture: Picture, target: RenderTarget, notes: Notes): Promise<SlideRenderState | null> {
  const { slide, file, buildStep, themes = {} } = picture
  if (!slide || !file) return clearedState(picture, target)
  const request = { slide, file, target, themes, following: picture.following }
  const shown = await resolveShownVariant(request)
  if (!shown) return null
  const key = formatThemeKey(target.formatId, target.themeId)
  notes.renderFormatSources[key] = shown.source
  if (shown.template) notes.renderTemplateInfo[key] = shown.template
  const made = {
    ...renderHeskPresentationSlide(picture, slide, file, shown),
    ...backgroundSince(picture),
    ...(picture.carried && !backgroundOf(slide, { ...picture, file }) && { keepsBackground: true as const }),
    ...(typeof buildStep === 'number' && { buildStep }),
  }
  // An output window knows no other slides.
  made.layers = [
    ...(await withShownSlides(made.layers, { projectPath: picture.projectPath ?? '', file, canvasSize: made })),
  ]
  if (target.intent !== 'stage') made.layers = withCredit(made.layers, await creditOfProject(picture.projectPath), made)
  const themeId = themeIdFor(request)
  notes.themeIds.add(themeId)
  const { primaryLanguage } = slide
  const activeLanguage = parseVariantKey(shown.variantKey)?.languageCode ?? primaryLanguage
  return resolveRenderStateSwatches(
    consolePorts.audience.dressState(made, { slide, file, formatId: target.formatId }),
    { ...valuesOfProject(picture.projectPath), activeLanguage, primaryLanguage },
    themeId,
  )
}

export function finishState(state: SlideRenderState, target: RenderTarget, hasOverlays = true): SlideRenderState {
  const whole = hasOverlays ? withOverlays(state, target.formatId) : state
  const cuts = target.intent === 'stage' && !target.content.showAnimations
  return applyDestinationLayerVisibility(cuts ? { ...whole, motion: cutTransition } : whole, target.content)
}

/** What each output shows of one picture. Made anew for every change of it. */
export function buildRenderPlan(picture: Picture): RenderPlan {
  const { ovcWorkspace: workspace } = getState()
  const { renderSources = [], destinations = [], buses = [], programRenderSourceId } = workspace ?? {}
  const busId = picture.busId ?? null
  const context = contextOf(picture)
  const armed = armedOnBus(workspace, busId)
  const groups = groupDestinationsByRender(armed, renderSources, context)
  const targetOf = (source: RenderSource | null) => {
    const first = [...armed, ...destinations].find(({ renderSourceId }) => source && renderSourceId === source.id)
    return resolveRenderTarget(first ?? null, source, context)
  }
  const served = renderSources.filter(({ id }) => isServedByBus(buses, id, busId))
  const hasOverlays = busId === null || buses.some((bus, at) => bus.id === busId && (!at || bus.mode === 'follow'))
  const notes: Notes = { themeIds: new Set(), renderFormatSources: {}, renderTemplateInfo: {} }
  const made = new Map<string, Promise<SlideRenderState | null>>()
  const renderStateFor = async (target: RenderTarget) => {
    const key = targetKey({ ...target, content: allContent })
    if (!made.has(key)) made.set(key, makeState(picture, target, notes))
    const state = await made.get(key)!
    return state && finishState(state, target, hasOverlays)
  }
  const programTarget = {
    ...targetOf(renderSources.find(({ id }) => id === programRenderSourceId) ?? null),
    content: allContent,
  }
  return {
    ...notes,
    picture,
    armed,
    groups,
    formatByDest: new Map(groups.flatMap((group) => group.destinationIds.map((id) => [id, group] as const))),
    targetBySource: new Map(served.map((source) => [source.id, targetOf(source)])),
    programTarget,
    renderStateFor,
    renderProgramState: () => renderStateFor(programTarget),
  }
}
