import { chordsAmongWords } from '../reading/chordText.ts'
import { slideActionOf } from '../reading/cueOrder.ts'
import { hexOfRgb } from '../colors.ts'
import { blanksBeforeText, outlineInRtf, parseSimpleRtf } from '../rtf/parseSimpleRtf.ts'
import { rewordRtf } from '../rtf/rewordRtf.ts'
import { Cue } from '../schema/presentation.ts'
import type { Graphics_Element, SlideElement } from '../schema/slides.ts'
import { CustomAttribute, Graphics_Text_Attributes, type Graphics_Text } from '../schema/text.ts'
import { followWords } from '../songChords.ts'
import type { Box, Chord, ProPresenterTextLayer } from '../writing/buildInput.ts'
import { textElement } from '../writing/textElement.ts'
import { importMediaFill } from '../reading/importElement.ts'

/** What became of a slide that was opened from a cue. */
export interface CueChanges {
  /**
   * For each text of the new cue, from front to back: the id of its layer, whether its words and look are as they were
   * opened, and its chords, unless those of the file stay.
   */
  texts: {
    layerId: string
    isUnchanged: boolean
    chords: readonly Chord[] | undefined
    /** As it was opened, and as it is. */
    was: ProPresenterTextLayer | undefined
    now: ProPresenterTextLayer
  }[]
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
function movedAttributes(before: Graphics_Text, rtfData: Uint8Array): ChordAttributes {
  const follow = followWords(parseSimpleRtf(before.rtfData).text, parseSimpleRtf(rtfData).text)
  const [oldBlanks, blanks] = [before.rtfData, rtfData].map(blanksBeforeText)
  const placeOf = (position: number) => Math.max(0, follow(position - oldBlanks!) + blanks!)
  return attributesOf(before).map((attribute) => {
    if (!attribute.range) return attribute
    const { start, end } = attribute.range
    const moved = placeOf(start)
    return { ...attribute, range: { start: moved, end: isChord(attribute) ? moved + end - start : placeOf(end) } }
  })
}

/** As long as those that the text had. */
function writtenChords(before: Graphics_Text, rtfData: Uint8Array, chords: readonly Chord[]): ChordAttributes {
  const { start = 0, end = start + 1 } = attributesOf(before).find(isChord)?.range ?? {}
  const blanks = blanksBeforeText(rtfData)
  return chords.map(({ chord, position }) =>
    CustomAttribute.create({ chord, range: { start: blanks + position, end: blanks + position + end - start } }),
  )
}

/** Only the chords are new: the words keep every style that they have. */
function withNewChords(old: SlideElement, chords: readonly Chord[]): SlideElement {
  const before = old.element!.text!
  const others = attributesOf(before).filter((attribute) => !isChord(attribute))
  const attributes = {
    ...(before.attributes ?? Graphics_Text_Attributes.create()),
    customAttributes: [...others, ...writtenChords(before, before.rtfData, chords)],
  }
  return { ...old, element: { ...old.element!, text: { ...before, attributes } } }
}

/** `old`, with what the user changed. Fields that stand together are taken over together. */
function takeChanges<Values extends object>(
  old: Values,
  was: Partial<Values> | undefined,
  now: Values,
  fields: readonly (readonly (keyof Values)[])[],
): Values {
  const changed = fields.filter((together) =>
    together.some((field) => JSON.stringify(was?.[field]) !== JSON.stringify(now[field])),
  )
  return { ...old, ...Object.fromEntries(changed.flat().map((field) => [field, now[field]])) }
}

const elementFields = [['name'], ['bounds'], ['rotation'], ['opacity'], ['fill'], ['textLineMask']] as const
const textFields = [['verticalAlignment'], ['margins'], ['shadow']] as const
const attributeFields = [
  // Letters have one of these.
  ['textSolidFill', 'textGradientFill', 'cutOutFill', 'mediaFill', 'backgroundEffect'],
  ['strokeWidth', 'strokeColor'],
  ['font'],
  ['capitalization'],
  ['underlineStyle'],
  ['strikethroughStyle'],
  ['paragraphStyle'],
  ['kerning'],
] as const

const noSize = { width: 0, height: 0 }
const rtfOf = (layer: ProPresenterTextLayer) => textElement(layer, noSize).text!.rtfData

/** Letters that look as they were opened keep all that the document says of them. */
function rewordedRtf(old: Uint8Array, { was, now }: CueChanges['texts'][number]): Uint8Array | undefined {
  const hasSameLook = was && rtfOf({ ...was, text: '' }).join() === rtfOf({ ...now, text: '' }).join()
  const inCapitals = [was, now].every((layer) => layer?.textTransform === 'uppercase')
  return hasSameLook ? rewordRtf(old, was.text, now.text, { inCapitals }) : undefined
}

/** The editor doesn't show the outline that letters have in ProPresenter, so nobody has taken it off. */
function restyledRtf(old: Uint8Array, now: ProPresenterTextLayer): Uint8Array {
  const outline = now.effects?.stroke ? undefined : outlineInRtf(old)
  if (!outline) return rtfOf(now)
  const size = (outline.width * (now.fontSize ?? 0)) / 100
  const stroke = { enabled: true, size, color: hexOfRgb(outline.color), opacity: 100, position: 'center' }
  return rtfOf({ ...now, effects: { ...now.effects, stroke } })
}

/** Builds, links and everything else that the editor doesn't show stay with the element. */
function withNewText(old: SlideElement, built: Graphics_Element, change: CueChanges['texts'][number]): SlideElement {
  const { chords, was: opened, now } = change
  const was = opened && textElement(opened, noSize)
  const [before, after] = [old.element!.text!, built.text!]
  const reworded = rewordedRtf(before.rtfData, change)
  const rtfData = reworded ?? restyledRtf(before.rtfData, now)
  const kept = movedAttributes(before, rtfData).filter((one) => (isChord(one) ? !chords : reworded))
  const oldAttributes = before.attributes ?? Graphics_Text_Attributes.create()
  const attributes = {
    ...takeChanges(oldAttributes, was?.text?.attributes, after.attributes!, attributeFields),
    customAttributes: [...kept, ...writtenChords(before, rtfData, chords ?? [])],
  }
  const text = { ...takeChanges(before, was?.text, after, textFields), rtfData, attributes }
  const element = { ...takeChanges(old.element!, was, built, elementFields), text }
  return { ...old, element: text.shadow === before.shadow ? element : { ...element, shadow: undefined } }
}

function withNewPlace(old: SlideElement, { x, y, width, height, rotation = 0 }: Box): SlideElement {
  return { ...old, element: { ...old.element!, bounds: { origin: { x, y }, size: { width, height } }, rotation } }
}

function mergeElements(old: SlideElement[], built: SlideElement[], changes: CueChanges): SlideElement[] {
  const idOf = ({ element }: SlideElement) => element?.uuid?.string ?? ''
  const isText = (one: SlideElement) => changes.openedTextIds.has(idOf(one))
  const texts = changes.texts.map((change, at) => {
    const { layerId, isUnchanged, chords } = change
    const before = old.find((one) => idOf(one) === layerId && isText(one))
    if (!before) return built[at]!
    if (!isUnchanged || (chords && chordsAmongWords(before.element!.text!)))
      return withNewText(before, built[at]!.element!, change)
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
    // The editor shows the first alone.
    const shown = cue.actions.find(({ media }) => importMediaFill(media?.element))
    const others = cue.actions.filter((action) => action !== shown)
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
  if (!changes.areNotesUnchanged) slide.notes = notes && { ...slide.notes, ...notes }
  return cue
}
