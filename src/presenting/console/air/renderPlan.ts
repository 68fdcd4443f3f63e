import type {
  CarriedBackground,
  ContentFlags,
  OutputDestination,
  StoredMotion,
  VariantSource,
} from '../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { SlideRenderState } from '../../../layers/renderState.ts'
import { resolveRenderStateSwatches } from '../../../layers/resolvedState.ts'
import {
  getCanvasFormat,
  normalizeFormatId,
  sameFormat,
  type CanvasFormat,
  type CanvasIntent,
} from '../../../services/projectFolder/model/canvasFormats.ts'
import { formatIdOfVariantKey } from '../../../services/projectFolder/model/formatLists.ts'
import { parseVariantKey } from '../../../services/projectFolder/model/variantKeys.ts'
import { pickVariantEntry } from '../../../services/projectFolder/model/pickVariantEntry.ts'
import type { HeskFile, HeskSlide } from '../../../services/projectFolder/model/records.ts'
import { resolveThemeForContent } from '../../../services/projectFolder/model/themeResolution.ts'
import { valuesOfProject } from '../deck/deckMedia.ts'
import { consolePorts } from '../ports.ts'
import { buildRenderStateFromVariant } from './renderStates.ts'

/** Destinations that show the same picture. */
export interface RenderGroup {
  formatId: string
  themeId: string | null
  format: CanvasFormat | null
  intent: CanvasIntent | null
  content: ContentFlags
  destinationIds: string[]
}
export interface RenderPlan {
  armed: OutputDestination[]
  groups: RenderGroup[]
  /** Made once for each format and theme, however many outputs share it. */
  renderStateFor: (formatId: string | null, themeId?: string | null) => Promise<SlideRenderState | null>
  renderProgramState: () => Promise<SlideRenderState | null>
  themeIdFor: (themeId: string | null) => string | null
  formatByDest: ReadonlyMap<string, RenderGroup>
  renderFormatSources: Record<string, VariantSource>
  previewFormatId: string
}

export const formatThemeKey = (formatId: string | null, themeId: string | null): string =>
  `${formatId ? normalizeFormatId(formatId) : ''}|${themeId ?? ''}`

const allContent: ContentFlags = { showBackgrounds: true, showOverlays: true, showAnimations: true }

/** What each output shows of one slide. Made anew for every change of the picture. */
export function buildRenderPlan(
  slide: HeskSlide | null,
  file: HeskFile | null,
  carried: CarriedBackground,
  formatId: string = useEditorStore.getState().ovcActiveFormatId,
  projectPath: string | null = useEditorStore.getState().ovcActivePresentationProjectPath,
  busId: string | null = null,
  busTransition?: StoredMotion,
): RenderPlan {
  const { ovcWorkspace, ctrlGlobalTransitions, ctrlGlobalTextBuild } = useEditorStore.getState()
  const allArmed = (ovcWorkspace?.destinations ?? []).filter(({ status }) => status === 'armed')
  const armed = consolePorts.destinations.servedByBus(allArmed, busId)
  const { themeId } = resolveThemeForContent({ slide, file })
  const format = getCanvasFormat(formatId, file?.availableFormats) ?? null
  const group: RenderGroup = {
    formatId: normalizeFormatId(formatId),
    themeId,
    format,
    intent: format?.intent ?? null,
    content: allContent,
    destinationIds: armed.map(({ id }) => id),
  }
  const renderFormatSources: Record<string, VariantSource> = {}

  function makeState(wanted: string): SlideRenderState | null {
    const entry = slide && pickVariantEntry(slide, wanted)
    if (!entry || !file) return null
    const [key, variant] = entry
    renderFormatSources[formatThemeKey(wanted, themeId)] = sameFormat(formatIdOfVariantKey(key), wanted)
      ? 'authored'
      : 'primary'
    const made = buildRenderStateFromVariant(
      variant,
      file,
      carried?.layer ?? null,
      slide.id,
      busTransition ?? ctrlGlobalTransitions.slide,
      null,
      ctrlGlobalTransitions.background,
      projectPath,
      ctrlGlobalTextBuild,
    )
    const activeLanguage = parseVariantKey(key)?.languageCode ?? slide.primaryLanguage
    const { primaryLanguage } = slide
    const values = { ...valuesOfProject(projectPath), activeLanguage, primaryLanguage }
    return resolveRenderStateSwatches(made, values, themeId)
  }
  const made = new Map<string, SlideRenderState | null>()
  const renderStateFor: RenderPlan['renderStateFor'] = async (asked) => {
    const wanted = normalizeFormatId(asked ?? formatId)
    if (!made.has(wanted)) made.set(wanted, makeState(wanted))
    return made.get(wanted)!
  }
  return {
    armed,
    groups: armed.length ? [group] : [],
    renderStateFor,
    renderProgramState: () => renderStateFor(formatId),
    themeIdFor: (chosen) => resolveThemeForContent({ rendererThemeId: chosen, slide, file }).themeId,
    formatByDest: new Map(armed.map(({ id }) => [id, group])),
    renderFormatSources,
    previewFormatId: group.formatId,
  }
}
