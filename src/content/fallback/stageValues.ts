import { stripMarkdownToPlainText } from '../slideText.ts'
import { createFill } from '../../fills/createFill.ts'
import { createFrameLayer } from '../../layers/factories.ts'
import { fitLayersToCanvas } from '../../layers/fitLayers.ts'
import type { Layer, TextRecord } from '../../layers/layer.ts'
import { mediaFillOf } from '../../layers/templates/lendTemplate.ts'
import type { HeskSlide } from '../../model/records.ts'
import { resolveTextContent } from '../../text/resolveText.ts'
import { hasWords } from '../pour/carryText.ts'
import { songLinesOf, stackLyricRows, type HeightOf } from '../pour/lyricRows.ts'
import { bindingOf, fitTextAfterFill, isLiveBound, withWords } from '../pour/pourItem.ts'
import { textRolesOf } from '../pour/roleSchemas.ts'
import { roleOfLayer } from '../pour/roles.ts'
import type { TextEngine } from '../pour/textSlots.ts'
import { withLayerIdPrefix } from '../projection/lyricsSource.ts'
import { primaryEntry } from './ownVariants.ts'

/** What a stage screen tells beside the words of the slide. */
export interface StageContext {
  slide: HeskSlide
  /** In the order in which they will be shown. */
  following: readonly HeskSlide[]
  groupName: (groupId: string | undefined) => string | undefined
  engine: TextEngine
  heightOf: HeightOf
}

function mainTextOf(slide: HeskSlide | undefined): TextRecord | undefined {
  const texts =
    (slide &&
      primaryEntry(slide)?.variant.layers.filter(
        (one) => one.visible !== false && hasWords(one) && !isLiveBound(one),
      )) ??
    []
  const [mainRole] = textRolesOf(slide?.designRole)
  return (texts.find(({ text }) => songLinesOf(text)) ?? texts.find((one) => roleOfLayer(one) === mainRole) ?? texts[0])
    ?.text
}
function labelOf(slide: HeskSlide | undefined, { groupName }: Pick<StageContext, 'groupName'>): string {
  const section = mainTextOf(slide)?.['sectionName']
  return typeof section === 'string' && section ? section : (groupName(slide?.groupId) ?? '')
}

/** What a text can tell of the slide on air, or of the next one. */
export const playbackWordsOf = (slide: HeskSlide | undefined, groupName: StageContext['groupName']) => ({
  text: resolveTextContent(mainTextOf(slide)?.content).trim(),
  name: slide?.name ?? '',
  group: labelOf(slide, { groupName }),
  notes: stripMarkdownToPlainText(slide?.notes),
})

function withPlaybackValues(layer: Layer, template: string, context: StageContext): Layer {
  const next = playbackWordsOf(context.following[0], context.groupName)
  const slots: Record<string, Record<string, string>> = {
    current: playbackWordsOf(context.slide, context.groupName),
    // A stage layout has one line for it.
    next: { ...next, text: next.text.split('\n', 1)[0]!.slice(0, 80) },
  }
  const filled = template.replace(
    /\{playback\.(\w+)\.(\w+)\}/g,
    (_token, slot: string, name: string) => slots[slot]?.[name] ?? '',
  )
  return fitTextAfterFill(withWords(layer, { content: filled.replace(/^[\s·]+|[\s·]+$/g, '') }), context.engine)
}

/** The slide as the room sees it, in the place of a picture. */
function screenPicture(box: Layer, { slide }: StageContext): Layer[] {
  const { layers = [], canvasSize = box, backgroundColor = '#000000' } = primaryEntry(slide)?.variant ?? {}
  const scale = Math.min(box.width / canvasSize.width, box.height / canvasSize.height)
  const size = { width: canvasSize.width * scale, height: canvasSize.height * scale }
  const place = { x: box.x + (box.width - size.width) / 2, y: box.y + (box.height - size.height) / 2, ...size }
  const fills = backgroundColor === 'transparent' ? [] : [createFill('color', { color: backgroundColor })]
  const frame = {
    ...createFrameLayer({ ...place, name: box.name, existingLayers: [] }),
    id: box.id,
    zIndex: box.zIndex,
    fills,
  }
  const inside = withLayerIdPrefix(
    fitLayersToCanvas(
      layers.filter(({ tier }) => tier !== 'background'),
      canvasSize,
      size,
    ),
    box.id,
  )
  return [frame, ...inside.map((layer) => ({ ...layer, parentId: layer.parentId ?? frame.id }))]
}

const maxRowsAhead = 12
function dressLayer(layer: Layer, context: StageContext): Layer | Layer[] {
  const { slide, following, engine, heightOf } = context
  const picture = mediaFillOf(layer)?.image?.assetRef
  if (picture && 'binding' in picture && picture.binding.variableId === 'current.image')
    return screenPicture(layer, context)
  if (layer.text?.['templateSlot'] === 'next-slide-text') {
    const text = mainTextOf(following[0])
    return fitTextAfterFill(withWords(layer, { content: text?.content ?? '', songLines: songLinesOf(text) }), engine)
  }
  if (layer.text?.['lyricFlow']) {
    const rowOf = (one: HeskSlide, text = mainTextOf(one)) => ({
      slideId: one.id,
      label: labelOf(one, context),
      source: text && { text },
    })
    return stackLyricRows(
      layer,
      [slide, ...following.slice(0, maxRowsAhead)].map((one) => rowOf(one)),
      heightOf,
    )
  }
  const template = bindingOf(layer)?.template ?? ''
  const isOfPlayback = template.includes('{playback.') && !/\{(?!playback\.)/.test(template)
  return isOfPlayback ? withPlaybackValues(layer, template, context) : layer
}

/** A stage layout with the section, the notes and the coming words in their places. */
export const fillStageValues = (layers: readonly Layer[], context: StageContext): Layer[] =>
  layers.flatMap((layer) => dressLayer(layer, context))
