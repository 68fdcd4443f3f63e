export interface RoleCardField {
  /** The text role that it fills. */
  role: string
  label: string
  placeholder?: string
  multiline?: boolean
  rows?: number
  help?: string
}
/** What the editor offers and asks for when a slide of a role is added. */
export interface RoleContentSpec {
  title: string
  /** Its words name the slide. */
  primaryRole: string
  fields: RoleCardField[]
}

type Field = [role: string, label: string, placeholder?: string, rows?: number, help?: string]
const card = (title: string, primaryRole: string, ...fields: Field[]): RoleContentSpec => ({
  title,
  primaryRole,
  fields: fields.map(([role, label, placeholder, rows, help]) => ({
    role,
    label,
    ...(placeholder && { placeholder }),
    ...(rows && { multiline: true, rows }),
    ...(help && { help }),
  })),
})
const series: Field = ['subheading', 'Subtitle', 'Series name']

const roleContentSpecs: Readonly<Record<string, RoleContentSpec>> = {
  title: card('Add a Title slide', 'heading', ['heading', 'Title', 'Sermon title'], series),
  nameplate: card(
    'Add a Nameplate slide',
    'heading',
    ['heading', 'Name', 'Full name'],
    ['subheading', 'Role', 'e.g. Worship Leader'],
    ['caption', 'Detail (optional)', 'e.g. Sunday 9am'],
  ),
  quote: card(
    'Add a Quote slide',
    'body',
    ['body', 'Quote', 'A short, memorable quote.', 3],
    ['reference', 'Attribution', 'Who said it'],
  ),
  key_point: card(
    'Add a Key Point slide',
    'body',
    ['heading', 'Heading', 'Key point'],
    ['body', 'The point', 'The main takeaway', 2],
  ),
  bullets: card(
    'Add a Bullets slide',
    'body',
    ['heading', 'Heading', 'Key points'],
    ['body', 'Points', 'First point\nSecond point\nThird point', 4, 'One per line.'],
  ),
  'call-and-response': card(
    'Add a Call & Response slide',
    'call',
    ['call', 'Leader', 'What the leader says', 2],
    ['response', 'Response', 'What the congregation answers', 2],
  ),
  lyrics: card(
    'Add a Lyrics slide',
    'body',
    ['body', 'Lyrics', 'One page of the song', 3],
    ['heading', 'Section', 'e.g. Chorus'],
  ),
  image: card('Add a Media slide', 'media', ['media', 'Media'], ['subheading', 'Caption', 'Optional']),
  generic: card('Add a slide', 'body', ['body', 'Text', 'Your text here', 3]),
  'takeaway-cover': card('Add a Takeaway Cover slide', 'heading', ['heading', 'Title', 'This week’s takeaway'], series),
  'takeaway-closing': card('Add a Takeaway Closing slide', 'body', ['body', 'Text', 'One line to leave with', 3]),
}
export const roleContentSpec = (designRole: string): RoleContentSpec | undefined =>
  Object.hasOwn(roleContentSpecs, designRole) ? roleContentSpecs[designRole] : undefined
