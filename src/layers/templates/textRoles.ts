/** Other names under which files hold a text role. */
const aliases: Record<string, string> = {
  title: 'heading',
  headline: 'heading',
  subtitle: 'subheading',
  text: 'body',
  lyrics: 'body',
  scripture: 'body',
  quote: 'body',
  bullets: 'body',
  information: 'body',
  author: 'reference',
  attribution: 'reference',
  caption: 'reference',
}
/** Roles whose boxes take each other's words. A role without a family only fills its own. */
const families: Record<string, string> = {
  heading: 'title',
  subheading: 'subtitle',
  cta: 'subtitle',
  body: 'body',
  question: 'body',
  call: 'body',
  response: 'body',
  reference: 'reference',
}
export const normalizeTextRole = (role: string | undefined): string => (role && aliases[role]) || role || ''
export const textRoleFamily = (role: string | undefined): string => {
  const id = normalizeTextRole(role)
  return families[id] ?? id
}

const textRolesOfDesign: Record<string, [main: string, second?: string]> = {
  generic: ['heading', 'body'],
  title: ['heading', 'subheading'],
  scripture: ['body', 'reference'],
  quote: ['body', 'reference'],
  bullets: ['heading', 'body'],
  key_point: ['heading', 'body'],
  event: ['heading', 'date'],
  'call-and-response': ['call', 'response'],
}
/** What the largest and the second text of such a slide most likely are. */
export const textRolesOf = (designRole: string): readonly [main: string, second?: string] =>
  textRolesOfDesign[designRole] ?? ['body']
