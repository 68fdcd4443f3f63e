type Values = Readonly<Record<string, string | number | undefined>>

const numberStyles: Record<string, Intl.NumberFormatOptions> = {
  integer: { maximumFractionDigits: 0 },
  percent: { style: 'percent' },
}

/** The text in pieces: what stands outside braces, and what stands inside each outermost pair. */
function* piecesOf(template: string): Generator<[text: string, isBraced: boolean]> {
  let [depth, from] = [0, 0]
  for (let at = 0; at < template.length; at++) {
    const opens = template[at] === '{' && depth++ === 0
    const closes = template[at] === '}' && depth > 0 && --depth === 0
    if (!opens && !closes) continue
    yield [template.slice(from, at), closes]
    from = at + 1
  }
  yield [template.slice(depth ? from - 1 : from), false]
}

function pluralBranch(options: string, count: number, locale: string): string {
  const pieces = Array.from(piecesOf(options), ([text]) => text)
  const branchOf = (name: string) => {
    const at = pieces.findIndex((text, index) => index % 2 === 0 && text.trim() === name)
    return at < 0 ? undefined : pieces[at + 1]
  }
  const branch = branchOf(`=${count}`) ?? branchOf(new Intl.PluralRules(locale).select(count)) ?? branchOf('other')
  return (branch ?? '').replaceAll('#', count.toLocaleString(locale))
}

function fillPlaceholder(placeholder: string, values: Values, locale: string): string {
  const [, name = '', type, options = ''] = /^\s*([^,]*?)\s*(?:,\s*(\w+)\s*(?:,\s*(.*))?)?$/s.exec(placeholder) ?? []
  const value = Object.hasOwn(values, name) ? values[name] : undefined
  if (type === 'plural') return formatMotionMessage(pluralBranch(options, Number(value), locale), values, locale)
  if (type !== 'number') return value === undefined ? `{${name}}` : String(value)
  const style = numberStyles[options.trim()] ?? { maximumFractionDigits: 2 }
  return typeof value === 'number' ? value.toLocaleString(locale, style) : (value ?? '')
}

/** Fills "{name}", "{name, number}" and "{name, plural, one {…} other {…}}". */
export function formatMotionMessage(template: string, values: Values = {}, locale = 'en'): string {
  return Array.from(piecesOf(template), ([text, isBraced]) =>
    isBraced ? fillPlaceholder(text, values, locale) : text,
  ).join('')
}

const messages = {
  custom: 'Custom',
  customFrom: 'Custom · from {look}',
  lookAtSpeed: '{look} · {speed, number}× speed',
  lookByGranularity: '{look} · {granularity}',
  lookAtSpeedByGranularity: '{look} · {speed, number}× speed · {granularity}',
  positionSummary: '{from} · {distance, number} {unit}',
  percentSummary: '{value, number}%',
  degreeSummary: '{value, number}°',
  pxSummary: '{value, number} px',
  parked: 'parked · {summary}',
  pieces: '{count, plural, one {# piece} other {# pieces}}',
  clicks: '{count, plural, one {# click} other {# clicks}}',
  overrides:
    '{count, plural, one {1 slide sets its own transition and will ignore this.} other {# slides set their own transition and will ignore this.}}',
  overlap: 'New text starts {ms, number} s after the old text begins to leave.',
  overlapWriter: 'Saved on {writer}',
  recede: '{transition} moves the whole slide away, so the old text can’t stay to leave by itself.',
  noOut: 'No text leaves by itself: give the text animation an Out.',
  noOutHere: 'No text on this slide has an Out, so the old text leaves with its slide.',
  grouped: '“{name}” is in a group, so it leaves with its slide.',
  blendAbove: 'A blended or adjustment layer lies above “{name}”, so it leaves with its slide.',
}

export const motionMessage = (name: keyof typeof messages, values?: Values): string =>
  formatMotionMessage(messages[name], values)
