import type { Layer } from '../../../layers/layer.ts'
import { isInteractiveQuestionGroup } from '../../../layers/questionGroups.ts'
import { pickVariantEntry } from '../../../model/pickVariantEntry.ts'
import type { HeskFile, HeskSlide } from '../../../model/records.ts'

const primaryVariantLayers = (slide: HeskSlide): Layer[] => pickVariantEntry(slide)?.[1].layers ?? []

/** Of the primary variant, else of the first that asks a question. */
export function findTriviaQuestionGroup(slide?: HeskSlide | null): { group: Layer; children: Layer[] } | null {
  if (!slide) return null
  for (const layers of [primaryVariantLayers(slide), ...Object.values(slide.variants).map((one) => one.layers ?? [])]) {
    const group = layers.find(isInteractiveQuestionGroup)
    if (group) return { group, children: layers.filter(({ parentId }) => parentId === group.id) }
  }
  return null
}

export const isLastTriviaQuestion = ({ slides = [] }: Partial<Pick<HeskFile, 'slides'>>, slideIndex: number): boolean =>
  !slides.slice(slideIndex + 1).some(findTriviaQuestionGroup)
