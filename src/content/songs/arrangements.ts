import { generateUuid } from '../../model/ids.ts'
import type { Arrangement } from '../../model/records.ts'
import { expandSectionLabel, parseSequence, sectionLabelOfSlide, sectionTypeOf } from './sectionNames.ts'

export interface ArrangedSlide {
  id: string
  name?: string | undefined
  groupId?: string | undefined
}
export interface ArrangementSection {
  label: string
  slideIds: string[]
}
type SectionsByLabel = ReadonlyMap<string, ArrangementSection>

/** The empty slide that ends a song, whatever its order. */
const closingLabel = 'blank'
/** What is played in place of a part that the chart doesn't have. */
const alternatives = new Map([
  ['chorus', ['refrain']],
  ['refrain', ['chorus']],
  ['pre-chorus', ['channel']],
  ['channel', ['pre-chorus']],
  ['ending', ['outro', 'coda']],
  ['outro', ['ending', 'coda']],
  ['coda', ['ending', 'outro']],
  ['instrumental', ['interlude', 'turnaround']],
  ['interlude', ['instrumental', 'turnaround']],
  ['turnaround', ['interlude', 'instrumental']],
  ['tag', ['vamp']],
  ['vamp', ['tag']],
])

export function deriveArrangementSections(slides: readonly ArrangedSlide[]): ArrangementSection[] {
  const sections: ArrangementSection[] = []
  const counts = new Map<string, number>()
  let openRun: string | null = null
  slides.forEach(({ id, name, groupId }, index) => {
    const own = sectionLabelOfSlide(name)
    const run = groupId ? `${groupId}\n${own.toLowerCase()}` : null
    if (run && run === openRun) return void sections.at(-1)!.slideIds.push(id)
    openRun = run
    const label = own || `Slide ${index + 1}`
    const count = (counts.get(label.toLowerCase()) ?? 0) + 1
    counts.set(label.toLowerCase(), count)
    sections.push({ label: count > 1 ? `${label} (${count})` : label, slideIds: [id] })
  })
  return sections
}

const byLabel = (sections: readonly ArrangementSection[]): SectionsByLabel =>
  new Map(sections.map((section) => [section.label.toLowerCase(), section]))

/** "V1", "Verse" and "Verse 1" are the same section. */
function findSection(label: string, sections: SectionsByLabel): ArrangementSection | undefined {
  const full = expandSectionLabel(label).toLowerCase()
  const names = [label.trim().toLowerCase(), full, `${full} 1`, full.replace(/ 1$/, '')]
  return names.map((name) => sections.get(name)).find(Boolean)
}

/** "Chorus 2" is the chorus of a chart that has just one. A missing third verse is not the first. */
function findUnnumbered(label: string, sections: SectionsByLabel): ArrangementSection | undefined {
  const type = sectionTypeOf(expandSectionLabel(label))
  const hasNumbered = [...sections.keys()].some((name) => name.startsWith(`${type} `) && /\d$/.test(name))
  return hasNumbered ? undefined : sections.get(type)
}

export function matchSequenceStep(
  step: string,
  sections: SectionsByLabel,
  notes: string[],
): ArrangementSection | undefined {
  const exact = findSection(step, sections)
  if (exact) return exact
  const others = alternatives.get(sectionTypeOf(expandSectionLabel(step))) ?? []
  const used = findUnnumbered(step, sections) ?? others.map((name) => findSection(name, sections)).find(Boolean)
  const outcome = used ? `used "${used.label}" instead` : 'skipped'
  notes.push(`PCO's "${step}" step has no matching section in this chart — ${outcome}.`)
  return used
}

const arrangementOf = (id: string, name: string, steps: readonly ArrangementSection[]): Arrangement => ({
  id,
  name,
  slideIds: steps.flatMap((step) => step.slideIds),
  sections: steps.map((step) => step.label),
})

export function buildArrangementFromSequence(
  slides: readonly ArrangedSlide[],
  sequence: readonly string[] | null | undefined,
  name?: string | null,
  createId: () => string = generateUuid,
): Arrangement | null {
  const all = deriveArrangementSections(slides)
  const closing = all.filter(({ label }) => label.toLowerCase() === closingLabel)
  const sections = byLabel(all.filter((section) => !closing.includes(section)))
  const notes: string[] = []
  const steps = parseSequence(sequence?.join(', '))
    .filter((step) => step.toLowerCase() !== closingLabel)
    .flatMap((step) => matchSequenceStep(step, sections, notes) ?? [])
  if (!steps.length) return null
  for (const note of notes) console.warn(`[arrangements] ${note}`)
  const arrangement = arrangementOf(createId(), name?.trim() || 'Default', [...steps, ...closing])
  return notes.length ? { ...arrangement, notes } : arrangement
}

/** Every slide once, in the order of the chart. */
export const buildDefaultArrangement = (
  slides: readonly ArrangedSlide[],
  createId: () => string = generateUuid,
): Arrangement | null =>
  slides.length ? arrangementOf(createId(), 'Default', deriveArrangementSections(slides)) : null

/** The slides that these sections play; a label that no section has adds nothing. */
export function resolveSlideIdsByName(labels: readonly string[], slides: readonly ArrangedSlide[]): string[] {
  const sections = byLabel(deriveArrangementSections(slides))
  return labels.flatMap((label) => (findSection(label, sections) ?? findUnnumbered(label, sections))?.slideIds ?? [])
}

export function findArrangement(
  arrangements: readonly Arrangement[] | null | undefined,
  name: string | null | undefined,
): Arrangement | undefined {
  const wanted = name?.trim()
  if (!wanted) return undefined
  return (
    arrangements?.find((one) => one.name?.trim() === wanted) ??
    arrangements?.find((one) => one.name?.trim().toLowerCase() === wanted.toLowerCase())
  )
}

const warned = new Set<string>()
/** The slides in the order of play; their own order when the arrangement gives none. */
export function resolveArrangementSlides<Slide extends { id: string }>(
  slides: Slide[],
  arrangements: readonly Arrangement[] | null | undefined,
  name: string | null | undefined,
  fileKey = '',
): Slide[] {
  if (!name?.trim()) return slides
  const arrangement = findArrangement(arrangements, name)
  const byId = new Map(slides.map((slide) => [slide.id, slide]))
  const played = (arrangement?.slideIds ?? []).flatMap((id) => byId.get(id) ?? [])
  if (played.length) return played
  const key = `${arrangement ? 'empty' : 'missing'}:${fileKey}:${name}`
  const problem = arrangement
    ? 'references no slides that exist in the presentation'
    : "not found in the presentation's arrangements"
  if (!warned.has(key)) console.warn(`[arrangements] "${name}" ${problem} — playing raw slide order.`)
  warned.add(key)
  return slides
}
