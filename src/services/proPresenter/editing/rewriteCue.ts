import { chordsAmongWords } from '../reading/chordText.ts'
import { slideActionOf } from '../reading/cueOrder.ts'
import { parseSimpleRtf } from '../rtf/parseSimpleRtf.ts'
import { Cue } from '../schema/presentation.ts'
import type { Graphics_Element, SlideElement } from '../schema/slides.ts'
import { CustomAttribute, Graphics_Text_Attributes, type Graphics_Text } from '../schema/text.ts'
import { followWords } from '../songChords.ts'
import type { Box, Chord } from '../writing/buildInput.ts'
import { importMediaFill } from '../reading/importElement.ts'

/** What became of a slide that was opened from a cue. */
export interface CueChanges {
  /**
   * For each text of the new cue, from front to back: the id of its layer, whether its words and look are as they were
   * opened, and its chords, unless those of the file stay.
   */
  texts: { layerId: string; isUnchanged: boolean; chords: readonly Chord[] | undefined }[]
  /** The layers that were opened as texts. Their ids are those of their elements. */
  openedTextIds: ReadonlySet<string>
  /** The layers that showed nothing when they were opened. Those that do now, or are gone, have no box. */
  unseen: ReadonlyMap<string, { box: Box | undefined; isMoved: boolean }>
  isArtworkUnchanged: boolean
  areNotesUnchanged: boolean
}

type ChordAttributes = Graphics_Text_Attributes['customAttributes']
const isChord = ({ chord }: ChordAttributes[number]) => chord !== undefined
const attributesOf = ({ attributes }: Graphics_Text) => attributes?.customAttributes ?? []

/** Those that the editor doesn't show stay with their words. */
function movedChords(before: Graphics_Text, after: Graphics_Text): ChordAttributes {
  const placeOf = followWords(parseSimpleRtf(before.rtfData).text, parseSimpleRtf(after.rtfData).text)
  return attributesOf(before)
    .filter(isChord)
    .map((attribute) => {
      const { start = 0, end = start } = attribute.range ?? {}
      const moved = placeOf(start)
      return { ...attribute, range: { start: moved, end: moved + end - start } }
    })
}

/** As long as those that the text had. */
function writtenChords(before: Graphics_Text, chords: readonly Chord[]): ChordAttributes {
  const { start = 0, end = start + 1 } = attributesOf(before).find(isChord)?.range ?? {}
  return chords.map(({ chord, position }) =>
    CustomAttribute.create({ chord, range: { start: position, end: position + end - start } }),
  )
}

/** Only the chords are new: the words keep every style that they have. */
function withNewChords(old: SlideElement, chords: readonly Chord[]): SlideElement {
  const before = old.element!.text!
  const others = attributesOf(before).filter((attribute) => !isChord(attribute))
  const attributes = {
    ...(before.attributes ?? Graphics_Text_Attributes.create()),
    customAttributes: [...others, ...writtenChords(before, chords)],
  }
  return { ...old, element: { ...old.element!, text: { ...before, attributes } } }
}

/** Builds, links and everything else that the editor doesn't show stay with the element. */
function withNewText(old: SlideElement, element: Graphics_Element, chords: readonly Chord[] | undefined): SlideElement {
  const { bounds, rotation, opacity, fill, textLineMask, name } = element
  const [before, after] = [old.element!.text!, element.text!]
  const { rtfData, verticalAlignment, margins, shadow } = after
  const customAttributes = chords ? writtenChords(before, chords) : movedChords(before, after)
  const attributes = { ...after.attributes!, customAttributes }
  const text = { ...before, rtfData, verticalAlignment, margins, shadow, attributes }
  return {
    ...old,
    element: { ...old.element!, name, bounds, rotation, opacity, fill, textLineMask, shadow: undefined, text },
  }
}

function withNewPlace(old: SlideElement, { x, y, width, height, rotation = 0 }: Box): SlideElement {
  return { ...old, element: { ...old.element!, bounds: { origin: { x, y }, size: { width, height } }, rotation } }
}

function mergeElements(old: SlideElement[], built: SlideElement[], changes: CueChanges): SlideElement[] {
  const idOf = ({ element }: SlideElement) => element?.uuid?.string ?? ''
  const isText = (one: SlideElement) => changes.openedTextIds.has(idOf(one))
  const texts = changes.texts.map(({ layerId, isUnchanged, chords }, at) => {
    const before = old.find((one) => idOf(one) === layerId && isText(one))
    if (!before) return built[at]!
    if (!isUnchanged || (chords && chordsAmongWords(before.element!.text!)))
      return withNewText(before, built[at]!.element!, chords)
    return chords ? withNewChords(before, chords) : before
  })
  const keptOf = (one: SlideElement): SlideElement[] => {
    const unseen = changes.unseen.get(idOf(one))
    if (unseen) return unseen.box ? [unseen.isMoved ? withNewPlace(one, unseen.box) : one] : []
    return changes.isArtworkUnchanged || one.element?.hidden ? [one] : []
  }
  // Texts take the places of texts, so that what lay above one still does. New ones go in front.
  const places = old.filter(isText).length
  const inFront = texts.splice(0, Math.max(0, texts.length - places))
  const rest = old.flatMap((one) => (isText(one) ? texts.splice(0, 1) : keptOf(one)))
  return [...inFront, ...rest, ...built.slice(changes.texts.length)]
}

/** The cue as it was, with what was changed here taken from the one that was built anew. */
export function rewriteCue(source: Cue, built: Cue, changes: CueChanges): Cue {
  const cue = Cue.create(source)
  const builtAction = slideActionOf(built)!
  if (!changes.isArtworkUnchanged) {
    const others = cue.actions.filter(({ media }) => !importMediaFill(media?.element))
    cue.actions = [...built.actions.filter(({ media }) => media), ...others]
  }
  const slide = slideActionOf(cue)?.slide!.presentation
  if (!slide?.baseSlide) return { ...cue, actions: [...cue.actions.filter((action) => !action.slide), builtAction] }
  const { baseSlide, notes } = builtAction.slide!.presentation!
  const { size, backgroundColor, drawsBackgroundColor } = baseSlide!
  const elements = mergeElements(slide.baseSlide.elements, baseSlide!.elements, changes)
  const ids = new Set(
    elements
      .flatMap((one) => [one.element, one.buildIn, one.buildOut, ...one.childBuilds])
      .map((one) => one?.uuid?.string),
  )
  slide.baseSlide = {
    ...slide.baseSlide,
    elements,
    elementBuildOrder: slide.baseSlide.elementBuildOrder.filter(({ string }) => ids.has(string)),
    ...(!changes.isArtworkUnchanged && { size, backgroundColor, drawsBackgroundColor }),
  }
  if (!changes.areNotesUnchanged) slide.notes = notes
  return cue
}
