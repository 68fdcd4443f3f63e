import { normalizeRoleId } from './roles.ts'

export interface RoleField {
  key: string
  /** The role of the boxes that take it. */
  slot: string
  label: string
  required?: boolean
  /** Fields of one family share a box where the template has only one for them. */
  slotFamily?: string
}
/** What a kind of content is made of, and where its parts go on a slide. */
export interface RoleSchema {
  slideRole: string
  /** Where the running words go. */
  primarySlot: string
  primaryField: string
  /** Its words may go on over further slides. */
  streaming: boolean
  fields: readonly RoleField[]
}

type Field = [key: string, slot: string, label: string, slotFamily?: string]
/** The first field is the one that the content can't do without. */
function schema(slideRole: string, fields: [Field, ...Field[]], { streaming = false } = {}): RoleSchema {
  const [[primaryField, primarySlot]] = fields
  return {
    slideRole,
    primarySlot,
    primaryField,
    streaming,
    fields: fields.map(([key, slot, label, slotFamily], at) => ({
      key,
      slot,
      label,
      ...(at === 0 && { required: true }),
      ...(slotFamily && { slotFamily }),
    })),
  }
}
const streams = { streaming: true }
const title: Field = ['heading', 'heading', 'Title']
const subtitle: Field = ['subheading', 'subheading', 'Subtitle']
const event = (slideRole: string) =>
  schema(slideRole, [
    ['title', 'heading', 'Title'],
    ['date', 'date', 'Date', 'when'],
    ['time', 'time', 'Time', 'when'],
    ['location', 'location', 'Location', 'when'],
    ['description', 'body', 'Details'],
    ['cta', 'cta', 'Call to action'],
  ])
const withText = (slideRole: string, label: string, ...more: Field[]) =>
  schema(slideRole, [['body', 'body', label], ...more], streams)
export const defaultRoleSchema = withText('generic', 'Text')

const schemas = new Map(
  [
    defaultRoleSchema,
    ...['title', 'sermon-title', 'takeaway-cover', 'countdown', 'scoreboard', 'leaderboard', 'game'].map((role) =>
      schema(role, [title, subtitle]),
    ),
    ...['event', 'announcement', 'offering', 'kids'].map(event),
    withText('lyrics', 'Lyrics'),
    withText('takeaway-closing', 'Text'),
    withText('quote', 'Quote', ['reference', 'reference', 'Attribution']),
    withText('bullets', 'Points', ['heading', 'heading', 'Heading']),
    withText('key_point', 'The point', ['heading', 'heading', 'Heading']),
    schema(
      'scripture',
      [
        ['text', 'body', 'Scripture'],
        ['reference', 'reference', 'Reference', 'source'],
        ['translation', 'reference', 'Translation', 'source'],
      ],
      streams,
    ),
    schema('call-and-response', [
      ['call', 'call', 'Leader', 'liturgy'],
      ['response', 'response', 'Response', 'liturgy'],
    ]),
    schema('nameplate', [
      ['heading', 'heading', 'Name'],
      ['subheading', 'subheading', 'Role', 'credit'],
      ['caption', 'caption', 'Detail (optional)', 'credit'],
    ]),
    schema('question', [
      ['question', 'question', 'Question'],
      ['author', 'author', 'Author'],
    ]),
    schema('image', [
      ['media', 'media', 'Media'],
      ['subheading', 'subheading', 'Caption'],
    ]),
  ].map((one) => [one.slideRole, one]),
)
/** Names under which documents and other versions know a kind of content. */
const contentAliases = new Map(
  Object.entries({
    song: 'lyrics',
    'large-text': 'key_point',
    point: 'key_point',
    liturgy: 'generic',
    text: 'generic',
  }),
)

export const roleSchemaFor = (role: string | undefined): RoleSchema | undefined =>
  schemas.get(contentAliases.get(role ?? '') ?? role ?? '')
/** Also for roles that the user made, which have no schema. */
export function resolvePourRole(role: string): { slideRole: string; schema: RoleSchema | undefined } {
  const found = roleSchemaFor(role)
  return { slideRole: found?.slideRole ?? role, schema: found }
}

/** The role of a slide's main text, and of the one that may be split off it. */
export function textRolesOf(designRole = 'generic'): readonly [main: string, second?: string] {
  const { primarySlot = 'body', slideRole } = roleSchemaFor(designRole) ?? {}
  if (slideRole === 'scripture' || slideRole === 'quote') return ['body', 'reference']
  return [primarySlot === 'media' ? 'subheading' : primarySlot]
}

const textSlots = 'heading subheading body reference date time location cta call response timer question author caption'
/** The slot that a field's key names; null for a key that names none. */
export function slotOfKey(key: string): string | null {
  const role = normalizeRoleId(key)
  return textSlots.split(' ').includes(role) || /^(option|score|player|result)\d+$/.test(role) ? role : null
}
