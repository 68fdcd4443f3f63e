import { createFill } from '../../fills/createFill.ts'
import type { Rect } from '../../geometry/transform.ts'
import type { Layer } from '../../layers/layer.ts'
import type { LyricFlow } from '../pour/lyricRows.ts'
import { bindTo, type DataBinding } from '../pour/pourItem.ts'
import { createBoundImageLayer, shareOf } from './decorations.ts'
import { sampleContent } from './sampleContent.ts'
import { stageColors, type LayoutContext } from './style.ts'
import { createStyledTextLayer, shrinkTo, type TextLayerSpec } from './styledText.ts'

type Shares = [x: number, y: number, width: number, height: number]
/** Box and font size are shares of the canvas. */
function stageText(
  context: LayoutContext,
  name: string,
  roleId: string,
  box: Shares,
  font: number,
  more: Partial<TextLayerSpec>,
): Layer {
  const { size } = context
  const spec = { name, roleId, content: '', ...shareOf(size, ...box), fontSize: font * size.height, fontWeight: 600 }
  return createStyledTextLayer(context, { ...spec, lockColor: stageColors.text, zIndex: 3, ...more })
}
const oneLine = { align: 'left', reflow: shrinkTo(1) }
const chordDisplay = () => ({
  show: true,
  sizeScale: 0.55,
  fills: [createFill('color', { color: stageColors.accent })],
})
const sung = ({ style }: LayoutContext) => ({ uppercase: style.lyricsUppercase, zIndex: 0 })

const createNextUpLine = (context: LayoutContext): Layer =>
  stageText(context, 'Next Up', 'next-up', [0.05, 0.91, 0.9, 0.06], 0.032, {
    ...oneLine,
    fontWeight: 500,
    lockColor: stageColors.nextUp,
    dataBinding: bindTo('{playback.next.group} · {playback.next.text}'),
  })

export function createSectionLabel(
  context: LayoutContext,
  roleId: string,
  label: string,
  binding?: DataBinding,
): Layer {
  const { size } = context
  const words = binding ? { content: '', dataBinding: { ...binding, fallback: label } } : { content: label }
  const place = {
    ...shareOf(size, 0.03, 0.03, 0.45, 0.08),
    fontSize: 0.04 * Math.min(size.width, size.height),
    zIndex: 1,
  }
  return createStyledTextLayer(context, {
    name: 'Section Label',
    roleId,
    ...words,
    ...place,
    ...oneLine,
    fontWeight: 600,
    colorToken: 'accent',
  })
}

/** The digits take the timer's own colour while it runs. */
function timerText(
  context: LayoutContext,
  name: string,
  box: Shares,
  font: number,
  more: Partial<TextLayerSpec>,
): Layer {
  const look = { fontWeight: 700, tabular: true, dataBinding: bindTo('{timer.primary.display}') }
  const layer = stageText(context, name, 'timer', box, font, { ...look, ...more })
  const colorRef = {
    binding: { providerId: 'timer', variableId: 'primary.color' },
    fallback: stageColors.text,
  } as never
  return {
    ...layer,
    text: { ...layer.text!, colorRef, fills: layer.text!.fills!.map((fill) => ({ ...fill, colorRef })) },
  }
}
const createStageTimer = (context: LayoutContext) =>
  timerText(context, 'Timer', [0.05, 0.24, 0.9, 0.5], 0.32, { zIndex: 1 })
const createSegmentTimer = (context: LayoutContext, box: Shares, fontFrac: number) =>
  timerText(context, 'Segment Timer', box, fontFrac, { ...oneLine, align: 'right' })
const screenPicture = (name: string, rect: Rect, zIndex: number) =>
  createBoundImageLayer({
    name,
    ...rect,
    zIndex,
    roleId: 'preview',
    providerId: 'playback',
    variableId: 'current.image',
  })

/** What those on the stage want beside every slide: the time, what comes next, and how long they still have. */
const buildStageExtras = (context: LayoutContext, slide: readonly Layer[]): Layer[] => [
  createNextUpLine(context),
  ...(slide.some(({ role }) => role === 'timer') ? [] : [createSegmentTimer(context, [0.48, 0.03, 0.19, 0.08], 0.065)]),
  stageText(context, 'Clock', 'clock', [0.67, 0.03, 0.3, 0.08], 0.045, {
    ...oneLine,
    align: 'right',
    dataBinding: bindTo('{clock.time}'),
  }),
]

export const buildStageLyricsLayout = (context: LayoutContext): Layer[] => [
  stageText(context, 'Current Lyrics', 'body', [0.04, 0.12, 0.92, 0.45], 0.105, {
    ...sung(context),
    content: sampleContent.lyrics,
    fontWeight: 700,
    text: { chordDisplay: chordDisplay() },
  }),
  createSectionLabel(context, 'reference', sampleContent.section, bindTo('{playback.current.group}')),
  stageText(context, 'Next Section', 'next-up', [0.04, 0.595, 0.5, 0.06], 0.032, {
    ...oneLine,
    lockColor: stageColors.nextUp,
    dataBinding: bindTo('{playback.next.group}'),
  }),
  stageText(context, 'Next Lyrics', 'next-text', [0.04, 0.66, 0.92, 0.22], 0.062, {
    ...sung(context),
    lockColor: stageColors.nextLyrics,
    text: { chordDisplay: chordDisplay(), templateSlot: 'next-slide-text' },
  }),
  createSegmentTimer(context, [0.6, 0.89, 0.36, 0.09], 0.075),
]

export function buildTeleprompterLayout(context: LayoutContext): Layer[] {
  const gap = Math.round(0.025 * context.size.height)
  const lyricFlow: LyricFlow = { lookahead: 'fill', dimOpacity: 0.45, anchor: 0, gap, showGroupLabels: true }
  return [
    stageText(context, 'Teleprompter', 'body', [0.04, 0.04, 0.92, 0.85], 0.056, {
      ...sung(context),
      content: sampleContent.lyrics,
      fontWeight: 700,
      align: 'left',
      text: { chordDisplay: chordDisplay(), lyricFlow, verticalAlign: 'top' },
    }),
    createSegmentTimer(context, [0.6, 0.905, 0.36, 0.08], 0.06),
  ]
}

export const buildScreenMirrorLayout = (context: LayoutContext): Layer[] => [
  screenPicture('Screen Mirror', shareOf(context.size, 0.06, 0.04, 0.88, 0.78), 0),
  stageText(context, 'Clock', 'clock', [0.05, 0.855, 0.42, 0.1], 0.072, {
    ...oneLine,
    dataBinding: bindTo('{clock.time}'),
  }),
  createSegmentTimer(context, [0.53, 0.855, 0.42, 0.1], 0.072),
]

/** The layout, and on the stage the extras with it. */
export const withStageExtras =
  (layout: (context: LayoutContext) => Layer[]) =>
  (context: LayoutContext): Layer[] => {
    const slide = layout(context)
    return context.family === 'stage' ? [...slide, ...buildStageExtras(context, slide)] : slide
  }

export const buildStageNotesLayout = withStageExtras((context) => [
  stageText(context, 'Notes', 'notes', [0.05, 0.14, 0.55, 0.72], 0.055, {
    content: 'Slide notes appear here',
    dataBinding: bindTo('{playback.current.notes}'),
    fontWeight: 500,
    align: 'left',
    zIndex: 1,
  }),
  createSectionLabel(context, 'reference', 'Notes'),
  screenPicture('Screen Preview', shareOf(context.size, 0.64, 0.14, 0.32, 0.4), 1),
])

export const buildTimerFocusLayout = withStageExtras((context) => [
  createStageTimer(context),
  createSectionLabel(context, 'reference', 'Timer'),
])
