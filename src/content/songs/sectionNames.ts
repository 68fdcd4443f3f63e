export type SectionEnvironment = 'verse' | 'chorus' | 'bridge'

const knownSections: readonly (readonly [name: string, short: string, environment: SectionEnvironment])[] = [
  ['Verse', 'V', 'verse'],
  ['Pre-Chorus', 'PC', 'verse'],
  ['Tag', 'T', 'verse'],
  ['Intro', 'I', 'verse'],
  ['Outro', 'O', 'verse'],
  ['Ending', 'E', 'verse'],
  ['Interlude', 'Int', 'verse'],
  ['Vamp', 'Vamp', 'verse'],
  ['Breakdown', 'BD', 'verse'],
  ['Instrumental', 'Inst', 'verse'],
  ['Turnaround', 'Turn', 'verse'],
  ['Channel', 'Chan', 'verse'],
  ['Coda', 'Coda', 'verse'],
  ['Misc', 'M', 'verse'],
  ['Chorus', 'C', 'chorus'],
  ['Post-Chorus', 'PoC', 'chorus'],
  ['Half-Chorus', 'HC', 'chorus'],
  ['Repeat Chorus', 'RC', 'chorus'],
  ['Refrain', 'R', 'chorus'],
  ['Hook', 'H', 'chorus'],
  ['Bridge', 'B', 'bridge'],
]
const squeeze = (name: string) => name.toLowerCase().replace(/[\s-]+/g, '')
const byName = new Map(knownSections.map((section) => [squeeze(section[0]), section]))
const byShortName = new Map(knownSections.map((section) => [section[1].toLowerCase(), section]))

/** "Verse" of "Verse 2", "Verse 2b" and "Verse (2)". */
export const sectionBaseName = (label: string): string =>
  label
    .trim()
    .replace(/\s*(?:\d+[a-z]?|\(\d+\))$/i, '')
    .trim()
/** What all verses have in common, and all choruses: the key of their slide group. */
export const sectionTypeOf = (label: string): string => sectionBaseName(label).toLowerCase()
export const sectionEnvironment = (name: string): SectionEnvironment =>
  byName.get(squeeze(sectionBaseName(name)))?.[2] ?? 'verse'
/** "Chorus" of a slide named "Chorus (2/3)". */
export const sectionLabelOfSlide = (slideName: string | null | undefined): string =>
  (slideName ?? '').replace(/\s+\(\d+\/\d+\)\s*$/, '').trim()

const repeatMark = /\s*\(?(?:\b(\d+)\s*[x×]|(?:\bx|×)\s*(\d+))\)?$/i
function splitRepeat(text: string): { label: string; times: number } {
  const [mark = '', before, after] = repeatMark.exec(text) ?? []
  return { label: text.slice(0, text.length - mark.length).trim(), times: Number(before ?? after ?? 1) }
}

/** The section that a line announces, in its display form: "Verse 1" for "[VERSE 1]:". Null for any other line. */
export function readSectionHeading(line: string): string | null {
  if (line.length > 40) return null
  const bare = line.trim().replace(/\s*:$/, '')
  const inner = /^\[(.*)\]$|^\((.*)\)$/.exec(bare)
  const { label } = splitRepeat((inner?.[1] ?? inner?.[2] ?? bare).replace(/:$/, ''))
  const verse = /^v(\d+)$/i.exec(label)
  if (verse) return `Verse ${verse[1]}`
  const [, name = '', suffix = ''] = /^(.*?)(\s*\d+[a-z]?|\s*\(\d+\)|\s+[a-d]|\s+[iv]{1,3})?$/i.exec(label) ?? []
  const known = byName.get(squeeze(name))
  return known ? `${known[0]} ${suffix.trim()}`.trim() : null
}

/** "Verse 1" for "V1"; other labels stay. */
export function expandSectionLabel(label: string): string {
  const [, short = '', number = ''] = /^([a-z]+)\s*(\d*)$/i.exec(label.trim()) ?? []
  const known = byShortName.get(short.toLowerCase()) ?? byName.get(squeeze(short))
  return known ? `${known[0]} ${number}`.trim() : (readSectionHeading(label) ?? label)
}

const mostRepeats = 16
/** The steps of "Verse 1, Chorus x2": a repeated step is there as often as it is played. */
export function parseSequence(text: string | null | undefined): string[] {
  return (text ?? '').split(',').flatMap((step) => {
    const { label, times } = splitRepeat(step.trim())
    return label ? Array.from({ length: Math.min(Math.max(times, 1), mostRepeats) }, () => label) : []
  })
}

function shortForm(label: string): string {
  const [, name = label, number = ''] = /^(.*) (\d+)$/.exec(label) ?? []
  const short = byName.get(squeeze(name))?.[1]
  return short ? short + number : label
}

/** "V1, C×2, B" */
export function formatSequenceSummary(labels: readonly string[]): string {
  const runs: { form: string; count: number }[] = []
  for (const form of labels.map(shortForm)) {
    const last = runs.at(-1)
    if (last?.form === form) last.count++
    else runs.push({ form, count: 1 })
  }
  return runs.map(({ form, count }) => (count > 1 ? `${form}×${count}` : form)).join(', ')
}
