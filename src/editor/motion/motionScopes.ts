import { useMemo } from 'react'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { StoreSlide } from '../../model/records.ts'
import type { InheritanceNote } from '../../motion/editing/labels.ts'
import { allLooksWith, describeTextBuild, savedLooksOf, type Look } from '../../motion/editing/looks.ts'
import type { Band } from '../../motion/editing/timelineModel.ts'
import { toStoredTransition, type OverlapLevel } from '../../motion/editing/transitions.ts'
import type { TextBuildRecord } from '../../motion/resolveTextBuild.ts'
import type { TransitionRecord } from '../../motion/resolveTransition.ts'
import { listOpenSlides } from '../slides/fileSlides.ts'

const { getState } = useEditorStore

export function useLooks(): { userLooks: Look[]; allLooks: Look[] } {
  const swatches = useEditorStore((state) => state.swatches)
  return useMemo(() => {
    const userLooks = savedLooksOf(swatches)
    return { userLooks, allLooks: allLooksWith(userLooks) }
  }, [swatches])
}

const bandOf = (slide: StoreSlide | undefined): Band => (slide?.tier === 'overlay' ? 'overlay' : 'slide')
const activeSlideOf = ({ slides, activeSlideId }: EditorState) => slides.find(({ id }) => id === activeSlideId)
function nextSlideOf(state: EditorState): StoreSlide | undefined {
  const slides = listOpenSlides(state).filter((slide) => bandOf(slide) === 'slide')
  const at = slides.findIndex(({ id }) => id === state.activeSlideId)
  return at < 0 ? undefined : slides[at + 1]
}

interface TransitionPlaces {
  slideId: string | undefined
  variantKey: string | undefined
  variant: StoreSlide['variants'][string] | undefined
  file: EditorState['files'][number] | undefined
  globalSlideTransition: TransitionRecord | undefined
}
/** Where the transition into a slide may stand, the nearest first. Only a presentation has such places. */
function slideTransitionLevels(places: TransitionPlaces): OverlapLevel[] | undefined {
  const { slideId, variantKey, variant, file, globalSlideTransition } = places
  if (file?.fileType !== 'presentation' || !slideId || !variantKey) return undefined
  return [
    {
      scope: 'slide',
      spec: variant?.transition,
      commit: (spec) => getState().updateVariant(slideId, variantKey, { transition: spec }),
    },
    {
      scope: 'presentation',
      spec: file.presentationSettings?.['defaultTransition'] as TransitionRecord | undefined,
      commit: (spec) => getState().updatePresentationSettings(file.id, { defaultTransition: toStoredTransition(spec) }),
    },
    { scope: 'global', spec: globalSlideTransition },
  ]
}

/** What a slide inherits, and the places where its transition may stand. */
function useScopesOf(slide: StoreSlide | undefined) {
  const activeKey = useEditorStore((state) => state.getCurrentVariantKey())
  const file = useEditorStore(({ files, activeFileId }) => files.find(({ id }) => id === activeFileId))
  const globalSlideTransition = useEditorStore((state) => state.ctrlGlobalTransitions.slide)
  const globalBuild = useEditorStore((state) => state.ctrlGlobalTextBuild)
  const variantKey = activeKey && slide?.variants[activeKey] ? activeKey : Object.keys(slide?.variants ?? {})[0]
  const variant = variantKey ? slide!.variants[variantKey] : undefined
  const settings = file?.presentationSettings
  const builds = [
    ['slide', variant?.textBuild],
    ['presentation', settings?.['defaultTextBuild'] as TextBuildRecord | undefined],
    ['global', globalBuild],
  ] as const
  const overlapLevels = slideTransitionLevels({ slideId: slide?.id, variantKey, variant, file, globalSlideTransition })
  const [scope, bandBuild] = builds.find(([, build]) => build) ?? []
  return {
    slide,
    variantKey,
    variant,
    scope,
    bandBuild: (bandBuild ?? undefined) as TextBuildRecord | undefined,
    overlapLevels,
  }
}

/** Of the slide that is being edited. `bandBuild` is what a text without a build of its own plays there. */
export function useMotionDefaults() {
  const { slide, scope, bandBuild, overlapLevels } = useScopesOf(useEditorStore(activeSlideOf))
  const { allLooks } = useLooks()
  const buildDefault: InheritanceNote | undefined = scope && {
    scope,
    summary: describeTextBuild({ value: bandBuild, allLooks }),
  }
  return { band: bandOf(slide), bandBuild, buildDefault, overlapLevels }
}

/** Its `slide` is absent after the last one, and on an overlay. */
export const useNextSlide = () => useScopesOf(useEditorStore(nextSlideOf))
