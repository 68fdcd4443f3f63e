import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { generateUuid } from '../../model/ids.ts'
import type { HeskSlide } from '../../model/records.ts'
import { getVariantKey } from '../../model/variantKeys.ts'
import { builtInRoleLabel } from '../pour/designRoles.ts'
import { bindTo } from '../pour/pourItem.ts'
import { createDefaultTextLayer, createMediaPlaceholderLayer, type DefaultTextSpec } from './defaultLayers.ts'

/** Box and font size are shares of the canvas; a box is as far from the right edge as from the left. */
type Row = [
  name: string,
  roleId: string,
  content: string,
  box: [x: number, y: number, height: number],
  font: [size: number, weight: number],
  zIndex: number,
  more?: Partial<DefaultTextSpec>,
]
const grey = { color: '#cccccc' }
const left = { align: 'left' }
const texts =
  (...rows: Row[]) =>
  ({ width, height }: Size): Layer[] =>
    rows.map(([name, roleId, content, [x, y, share], [size, fontWeight], zIndex, more]) => {
      const rect = { x: x * width, y: y * height, width: (1 - 2 * x) * width, height: share * height }
      return createDefaultTextLayer({
        name,
        roleId,
        content,
        ...rect,
        fontSize: size * height,
        fontWeight,
        zIndex,
        ...more,
      })
    })
const timer = { dataBinding: bindTo('{timer.primary.display}') }
const asked = { dataBinding: bindTo('{orvane.question.text}') }
const asker = { ...grey, dataBinding: bindTo('{orvane.question.author}', { hideWhenEmpty: true }) }

/** What a slide of a role gets when there is no template for it at all. */
export const defaultRoleLayouts: Record<string, (canvas: Size) => Layer[]> = {
  generic: texts(['Text', 'body', 'Your text here', [0.1, 0.35, 0.3], [0.06, 400], 0]),
  title: texts(
    ['Title', 'heading', 'Sermon Title', [0.1, 0.3, 0.25], [0.1, 700], 1],
    ['Subtitle', 'subheading', 'Series Name', [0.1, 0.58, 0.1], [0.04, 400], 0, grey],
  ),
  lyrics: texts(['Lyrics', 'body', 'Lyrics go here', [0.1, 0.25, 0.5], [0.075, 600], 0]),
  scripture: texts(
    ['Scripture Text', 'body', '"For God so loved the world..."', [0.1, 0.2, 0.55], [0.065, 400], 1],
    ['Reference', 'reference', 'John 3:16', [0.1, 0.8, 0.1], [0.04, 600], 0, grey],
  ),
  bullets: texts(
    ['Heading', 'heading', 'Key Points', [0.08, 0.12, 0.12], [0.065, 700], 1, left],
    ['Bullets', 'body', '• First point\n• Second point\n• Third point', [0.08, 0.3, 0.6], [0.05, 400], 0, left],
  ),
  quote: texts(
    ['Quote', 'body', '"A short, memorable quote."', [0.1, 0.25, 0.45], [0.075, 400], 1],
    ['Attribution', 'reference', '— Author', [0.1, 0.75, 0.1], [0.035, 400], 0, grey],
  ),
  key_point: texts(
    ['Heading', 'heading', 'Key Point', [0.1, 0.2, 0.15], [0.055, 600], 1, grey],
    ['Body', 'body', 'The main takeaway', [0.1, 0.4, 0.4], [0.09, 700], 0],
  ),
  event: texts(
    ['Event Name', 'heading', 'Event Name', [0.08, 0.18, 0.15], [0.072, 700], 5],
    ['Date', 'date', 'Sunday, July 20', [0.08, 0.37, 0.09], [0.05, 700], 5, grey],
    ['Time', 'time', '6:00 PM', [0.08, 0.465, 0.05], [0.03, 400], 5],
    ['Location', 'location', 'Fellowship Hall', [0.08, 0.53, 0.05], [0.032, 400], 5],
    ['Details', 'body', 'A short line about the event.', [0.1, 0.62, 0.13], [0.026, 400], 5],
    ['Call to Action', 'cta', 'Register', [0.08, 0.83, 0.07], [0.034, 700], 5, grey],
  ),
  'call-and-response': texts(
    ['Call', 'call', 'Leader:', [0.1, 0.15, 0.35], [0.06, 700], 1],
    ['Response', 'response', 'Response:', [0.1, 0.55, 0.35], [0.06, 400], 0, grey],
  ),
  image: (canvas) => [
    createMediaPlaceholderLayer({ name: 'Photo', x: 0, y: 0, ...canvas, zIndex: 0 }),
    ...texts(['Caption', 'subheading', '', [0.08, 0.855, 0.09], [0.034, 600], 1, grey])(canvas),
  ],
  'broadcast-mask': texts(),
  blank: texts(),
  countdown: texts(
    ['Heading', 'heading', 'Service begins in', [0.1, 0.24, 0.1], [0.045, 600], 2],
    ['Timer', 'timer', '', [0.05, 0.36, 0.34], [0.2, 700], 1, timer],
    ['Subtitle', 'subheading', 'Find a seat — we start together.', [0.1, 0.74, 0.08], [0.032, 400], 0, grey],
  ),
  question: texts(
    ['Question', 'question', 'Audience questions appear here', [0.1, 0.3, 0.35], [0.065, 600], 1, asked],
    ['Author', 'author', '', [0.1, 0.68, 0.1], [0.03, 500], 0, asker],
  ),
}
const likeTitle = ['sermon-title', 'takeaway-cover', 'nameplate', 'scoreboard', 'leaderboard', 'game']
const likeEvent = ['announcement', 'offering', 'kids']

export function createDefaultSlideForRole(
  designRole: string,
  canvasSize: Size,
  { languageCode = 'en', formatId = 'hd' } = {},
): HeskSlide {
  const standIn = likeTitle.includes(designRole) ? 'title' : likeEvent.includes(designRole) ? 'event' : 'generic'
  const layout = defaultRoleLayouts[Object.hasOwn(defaultRoleLayouts, designRole) ? designRole : standIn]!
  const variant = { canvasSize: { ...canvasSize }, backgroundColor: '#000000', layers: layout(canvasSize) }
  return {
    id: generateUuid(),
    name: builtInRoleLabel(designRole),
    order: 0,
    designRole,
    primaryLanguage: languageCode,
    primaryFormatId: formatId,
    variants: { [getVariantKey(languageCode, formatId, 'main')]: variant },
  }
}
