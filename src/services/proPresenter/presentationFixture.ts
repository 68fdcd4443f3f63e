import type { DesignPainter } from './design/designSlides.ts'
import { parseSimpleRtf } from './rtf/parseSimpleRtf.ts'
import { cuesInArrangementOrder, slideActionOf } from './reading/cueOrder.ts'
import type { Cue, Presentation } from './schema/presentation.ts'
import type { ProPresenterSlideInput } from './writing/buildInput.ts'

/** Small records for the tests of this folder. */
export const textSlide = (
  sectionName: string,
  text: string,
  more: Partial<ProPresenterSlideInput['slideData']> = {},
): ProPresenterSlideInput => ({
  name: '',
  sectionName,
  slideData: { width: 1920, height: 1080, textLayers: [{ text }], ...more },
})

export const elementsOf = (cue: Cue) =>
  slideActionOf(cue)!.slide!.presentation!.baseSlide!.elements.map(({ element }) => element!)
const wordsOf = (cue: Cue) =>
  elementsOf(cue)
    .flatMap(({ text }) => (text ? parseSimpleRtf(text.rtfData).text : []))
    .join('+')

/** "Group:words" for each slide as ProPresenter would play it. */
export const played = (presentation: Presentation, arrangement?: string): string[] =>
  cuesInArrangementOrder(presentation, arrangement).map(({ cue, group }) => `${group?.name}:${wordsOf(cue)}`)

const draw: DesignPainter['whole'] = async (layers, _design, background) => {
  const seen = layers.filter(({ opacity, type }) => opacity > 0 && type !== 'group').map(({ id }) => id)
  return new Blob([[...seen, ...(background?.color ? [background.color] : [])].join()], { type: 'image/png' })
}
/** Its pictures are the ids of the layers that would be seen. */
export const namingPainter: DesignPainter = {
  whole: draw,
  cutOut: async (layers, design) => ({ blob: await draw(layers, design), bounds: { x: 1, y: 2, width: 3, height: 4 } }),
}
