import { createFrameLayer } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import type { CanvasFormat } from '../../model/canvasFormats.ts'
import { generateUuid } from '../../model/ids.ts'
import type { HeskSlide, HeskSlideVariant } from '../../model/records.ts'
import { getVariantKey } from '../../model/variantKeys.ts'
import { builtInRoleLabel, slideRoles } from '../pour/designRoles.ts'
import { layoutBandStack } from './bandStack.ts'
import { buildLeaderboardLayout, buildScoreboardLayout } from './boardLayouts.ts'
import { shareOf } from './decorations.ts'
import { buildImageLayout } from './imageLayout.ts'
import { buildJoinCardLayout } from './joinCard.ts'
import { buildNameplateLayout } from './nameplate.ts'
import { buildPollLayout, buildPollResultsLayout, buildQuestionOverlayLayout } from './pollLayouts.ts'
import {
  buildScreenMirrorLayout,
  buildStageLyricsLayout,
  buildStageNotesLayout,
  buildTeleprompterLayout,
  buildTimerFocusLayout,
  withStageExtras,
} from './stageLayouts.ts'
import {
  layoutFamilyOf,
  stageColors,
  type LayoutContext,
  type LayoutFamily,
  type ThemeStyle,
  type TemplateStyle,
} from './style.ts'
import { bandOptionsOf, templateKindBands } from './templateKinds.ts'

type Layout = (context: LayoutContext) => Layer[]
export type TemplateFormat = Pick<CanvasFormat, 'id' | 'width' | 'height' | 'intent'>
/** What a set of templates is built from. */
export interface TemplateSet {
  style: TemplateStyle
  formats: readonly TemplateFormat[]
  tokens?: ThemeStyle | undefined
  /** Lyrics are made to lie over live video. */
  lyricsOverlay?: boolean | undefined
}

export const questionResultsRole = 'question-results'
const fixedLayouts: Record<string, Layout> = {
  image: buildImageLayout,
  game: buildJoinCardLayout,
  question: withStageExtras(buildPollLayout),
  scoreboard: withStageExtras(buildScoreboardLayout),
  leaderboard: withStageExtras(buildLeaderboardLayout),
}
/** The design roles that the built-in themes have templates for. */
export const templateRoles = slideRoles.map(([id]) => id).filter((id) => id in templateKindBands || id in fixedLayouts)

function layoutForRole(family: LayoutFamily, role: string): Layout {
  if (family === 'stage' && role === 'lyrics') return buildStageLyricsLayout
  const bands = templateKindBands[role] ?? templateKindBands['generic']!
  return (
    fixedLayouts[role] ??
    withStageExtras((context) => layoutBandStack(context, bands(context.style), bandOptionsOf(role)))
  )
}

type SlideFields = Pick<HeskSlide, 'name' | 'order' | 'designRole' | 'tier' | 'stageOnly'>
function buildSlide({ style, formats, tokens }: TemplateSet, fields: SlideFields, layout: Layout): HeskSlide {
  const variants = formats.map(({ id, width, height, intent }): [string, HeskSlideVariant] => {
    const family = layoutFamilyOf({ width, height, intent })
    const ground = family === 'stage' ? stageColors.background : style.backgroundColor
    const layers = layout({ style, tokens, family, size: { width, height } })
    const backgroundColor = fields.tier === 'overlay' || family === 'broadcast' ? 'transparent' : ground
    return [getVariantKey('en', id, 'main'), { canvasSize: { width, height }, backgroundColor, layers }]
  })
  const primaryFormatId = (formats.find(({ id }) => id === 'hd') ?? formats[0]!).id
  return {
    id: generateUuid(),
    ...fields,
    primaryLanguage: 'en',
    primaryFormatId,
    variants: Object.fromEntries(variants),
  }
}

const overlayMargin = 0.04
/** Nothing but the words, over the whole width. */
function asLyricOverlay(layers: readonly Layer[], { size }: LayoutContext): Layer[] {
  const x = Math.round(size.width * overlayMargin)
  return layers.flatMap((layer) =>
    layer.role === 'scrim' ? [] : layer.role === 'body' ? { ...layer, x, width: size.width - 2 * x } : layer,
  )
}

function buildRoleSlide(set: TemplateSet, designRole: string, order: number): HeskSlide {
  const isOverlay = set.lyricsOverlay && designRole === 'lyrics'
  // What stands on the black of the stage or over a video can't take the colours of a light theme.
  const onBlack = { ...set.style, backgroundColor: stageColors.background, textColor: stageColors.text }
  const layout: Layout = (context) => {
    if (context.family === 'stage' && set.style.stagePolicy?.[designRole] === 'mirror')
      return layoutForRole('landscape', designRole)({ size: context.size, style: onBlack, family: 'landscape' })
    const layers = layoutForRole(context.family, designRole)(context)
    return isOverlay && context.family !== 'stage' ? asLyricOverlay(layers, context) : layers
  }
  const fields = { name: `${builtInRoleLabel(designRole)} Template`, order, designRole }
  return buildSlide(isOverlay ? { style: onBlack, formats: set.formats } : set, fields, layout)
}

export function buildStageOnlySlides(set: TemplateSet): HeskSlide[] {
  const fields = { designRole: 'generic', stageOnly: true }
  return [
    buildSlide(set, { name: 'Notes', order: 9000, ...fields }, buildStageNotesLayout),
    buildSlide(set, { name: 'Timer Focus', order: 9001, ...fields }, buildTimerFocusLayout),
  ]
}

const buildQuestionResultsSlide = (set: TemplateSet): HeskSlide =>
  buildSlide(
    set,
    { name: 'Question Results', order: 9000, designRole: questionResultsRole },
    withStageExtras(buildPollResultsLayout),
  )
const buildQuestionOverlaySlide = (set: TemplateSet): HeskSlide =>
  buildSlide(
    set,
    { name: 'Question', order: 9999, designRole: 'question', tier: 'overlay' },
    buildQuestionOverlayLayout,
  )
const buildNameplateSlide = (set: TemplateSet): HeskSlide =>
  buildSlide(set, { name: 'Nameplate', order: 9998, designRole: 'title', tier: 'overlay' }, buildNameplateLayout)

/** One template for each design role, then those of the stage, the results of a question and the overlays. */
export function buildStyleTemplateSlides(set: TemplateSet): HeskSlide[] {
  if (!set.formats.length) return []
  const stageFormats = set.formats.filter(({ intent }) => intent === 'stage')
  return [
    ...templateRoles.map((role, order) => buildRoleSlide(set, role, order)),
    ...(stageFormats.length ? buildStageOnlySlides({ ...set, formats: stageFormats }) : []),
    buildQuestionResultsSlide(set),
    buildQuestionOverlaySlide(set),
    buildNameplateSlide(set),
  ]
}

/** For the screens that only those on the stage see. */
export const buildStageScreenSlides = (set: TemplateSet): HeskSlide[] => [
  buildSlide(set, { name: 'Lyrics', order: 0, designRole: 'lyrics' }, buildStageLyricsLayout),
  buildSlide(set, { name: 'Presentation', order: 1, designRole: 'generic' }, buildScreenMirrorLayout),
  buildSlide(set, { name: 'Teleprompter', order: 2, designRole: 'lyrics', stageOnly: true }, buildTeleprompterLayout),
]

type Shares = [x: number, y: number, width: number, height: number]
/** Where a window lies on a wide canvas and on a tall one, and whether its corners are round. */
const maskKinds: [name: string, wide: Shares, tall: Shares, isRounded: boolean][] = [
  ['Lower Third', [0, 2 / 3, 1, 1 / 3], [0, 0.75, 1, 0.25], false],
  ['Left Half', [0, 0, 0.5, 1], [0, 0, 1, 0.5], false],
  ['Right Half', [0.5, 0, 0.5, 1], [0, 0.5, 1, 0.5], false],
  ['Side Box', [0.55, 0.2, 0.4, 0.6], [0.08, 0.55, 0.84, 0.36], true],
  ['Corner Box', [0.66, 0.62, 0.29, 0.3], [0.45, 0.72, 0.48, 0.2], true],
]
/** Overlays whose one layer is the window in which a broadcast shows the slides. */
export function buildMaskSlides(set: TemplateSet): HeskSlide[] {
  return maskKinds.map(([name, wide, tall, isRounded], order) =>
    buildSlide(set, { name, order, designRole: 'broadcast-mask', tier: 'overlay' }, ({ size }) => {
      const rect = shareOf(size, ...(size.height > size.width ? tall : wide))
      const side = isRounded ? Math.min(rect.width, rect.height) : 0
      const layer = createFrameLayer({ name, ...rect, existingLayers: [] })
      const clip = { clipContent: true, cornerRadius: Math.round(0.08 * side), clipFeather: Math.round(0.01 * side) }
      return [{ ...layer, zIndex: 0, frame: { ...layer.frame!, ...clip } }]
    }),
  )
}
