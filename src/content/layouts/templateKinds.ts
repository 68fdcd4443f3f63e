import { bindTo } from '../pour/pourItem.ts'
import { sampleContent as sample } from './sampleContent.ts'
import type { LayoutFamily, TemplateStyle } from './style.ts'
import { shrinkTo, type plateKinds, type TextLayerSpec } from './styledText.ts'

type Styling =
  | 'fontWeight'
  | 'fontStyle'
  | 'colorToken'
  | 'muted'
  | 'uppercase'
  | 'tracked'
  | 'reflow'
  | 'tabular'
  | 'dataBinding'
/** One text of a stack. Lengths are shares of the size unit. */
export interface TemplateBand extends Pick<TextLayerSpec, 'roleId' | 'name' | 'content' | Styling> {
  em: number
  familyEm?: Partial<Record<LayoutFamily, number>>
  /** That its box has room for. */
  lines?: number
  lead?: number
  /** A line above it. */
  rule?: boolean
  leadBar?: boolean
  /** First in the list of layers, wherever it stands. */
  primary?: boolean
  plate?: keyof typeof plateKinds
  gapBefore?: number
  align?: 'left' | 'center'
  /** Bands of one group share a row on a broadcast, in the widths of their `flex`. */
  inlineGroup?: number
  flex?: number
  omitOn?: LayoutFamily[]
}
export interface BandOptions {
  brackets?: boolean
  wash?: boolean
}

type More = Partial<TemplateBand>
const band = (name: string, roleId: string, content: string, em: number, more: More = {}): TemplateBand => ({
  name,
  roleId,
  content,
  em,
  ...more,
})
const display = { lines: 2, lead: 1.2, fontWeight: 700 }
const label: More = { fontWeight: 600, tracked: true, reflow: shrinkTo(1) }
const accentLabel: More = { ...label, colorToken: 'accent' }
const source: More = { ...label, muted: true, rule: true }

function eventBands(
  event: Record<'heading' | 'date' | 'time' | 'location' | 'cta', string> & { details?: string },
): TemplateBand[] {
  const fact = (broadcast: number, flex: number): More => ({ familyEm: { broadcast }, inlineGroup: 1, flex })
  const details: More = { lines: 2, muted: true, gapBefore: 0.026, omitOn: ['broadcast'] }
  const action: More = { fontWeight: 700, colorToken: 'accent', plate: 'pill', gapBefore: 0.04, reflow: shrinkTo(1) }
  return [
    band('Heading', 'heading', event.heading, 0.082, { ...display, familyEm: { broadcast: 0.125 } }),
    band('Date', 'date', event.date, 0.046, {
      ...fact(0.058, 1.15),
      fontWeight: 700,
      colorToken: 'accent',
      tabular: true,
      rule: true,
    }),
    band('Time', 'time', event.time, 0.03, { ...fact(0.05, 0.85), muted: true, tabular: true, gapBefore: 0.012 }),
    band('Location', 'location', event.location, 0.03, { ...fact(0.05, 1.2), muted: true, gapBefore: 0.008 }),
    ...(event.details ? [band('Details', 'body', event.details, 0.026, details)] : []),
    band('Call to Action', 'cta', event.cta, 0.03, { ...action, familyEm: { broadcast: 0.046 } }),
  ]
}
const eventOf = (kind: 'event' | 'announcement' | 'offering' | 'kids') => () =>
  eventBands({
    heading: sample[`${kind}Name`],
    date: sample[`${kind}Date`],
    time: sample[`${kind}Time`],
    location: sample[`${kind}Location`],
    cta: sample[`${kind}Cta`],
    ...(kind === 'event' && { details: sample.eventDetails }),
  })

/** The texts of each design role that is a simple stack. */
export const templateKindBands: Record<string, (style: TemplateStyle) => TemplateBand[]> = {
  generic: () => [band('Text', 'body', sample.generic, 0.068, { lines: 3, fontWeight: 500, rule: true })],
  title: () => [
    band('Title', 'heading', sample.title, 0.105, display),
    band('Subtitle', 'subheading', sample.series, 0.034, { ...accentLabel, rule: true }),
  ],
  'sermon-title': () => [
    band('Series', 'subheading', sample.sermonSeries, 0.032, accentLabel),
    band('Title', 'heading', sample.sermonTitle, 0.115, { ...display, rule: true, primary: true }),
  ],
  lyrics: ({ lyricsUppercase: uppercase }) => [
    band('Lyrics', 'body', sample.lyrics, 0.082, { lines: 4, fontWeight: 600, lead: 1.32, uppercase }),
  ],
  scripture: () => [
    band('Scripture Text', 'body', sample.scripture, 0.066, { lines: 4 }),
    band('Reference', 'reference', sample.scriptureRef, 0.032, source),
  ],
  quote: () => [
    band('Quote', 'body', sample.quote, 0.078, { lines: 3, fontStyle: 'italic', lead: 1.38 }),
    band('Attribution', 'reference', sample.quoteAuthor, 0.03, source),
  ],
  bullets: () => [
    band('Heading', 'heading', sample.bulletsHeading, 0.058, { ...display, align: 'left', leadBar: true }),
    band('Bullets', 'body', sample.bullets, 0.044, { lines: 4, lead: 1.7, align: 'left', rule: true }),
  ],
  key_point: () => [
    band('Heading', 'heading', sample.keyPointHeading, 0.034, accentLabel),
    band('Body', 'body', sample.keyPoint, 0.095, { ...display, rule: true }),
  ],
  event: eventOf('event'),
  announcement: eventOf('announcement'),
  offering: eventOf('offering'),
  kids: eventOf('kids'),
  'call-and-response': () => [
    band('Call', 'call', sample.call, 0.058, { lines: 2, fontWeight: 500 }),
    band('Response', 'response', sample.response, 0.062, {
      lines: 2,
      fontWeight: 700,
      colorToken: 'accent',
      plate: 'surface',
      gapBefore: 0.034,
      rule: true,
    }),
  ],
  countdown: () => [
    band('Heading', 'heading', sample.countdownHeading, 0.034, accentLabel),
    band('Timer', 'timer', '', 0.2, {
      fontWeight: 700,
      lead: 1,
      tabular: true,
      gapBefore: 0.02,
      plate: 'chip',
      dataBinding: bindTo('{timer.primary.display}'),
    }),
    band('Subtitle', 'subheading', sample.countdownSubtitle, 0.03, { muted: true, gapBefore: 0.03 }),
  ],
  'takeaway-cover': () => [
    band('Heading', 'heading', sample.takeawayCoverHeading, 0.105, display),
    band('Subtitle', 'subheading', sample.takeawayCoverSubheading, 0.034, { ...accentLabel, rule: true }),
  ],
  'takeaway-closing': () => [
    band('Text', 'body', sample.takeawayClosingBody, 0.078, { ...display, fontWeight: 600, rule: true }),
  ],
}
export const bandOptionsOf = (role: string): BandOptions => ({ brackets: role === 'quote' || role === 'sermon-title' })
