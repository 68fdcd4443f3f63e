import type { StoreSlide } from '../../model/records.ts'
import type { VariantAddress } from '../../model/variantKeys.ts'
import type { ImpossibleReason } from './projectionAction.ts'
import type { ProjectionDrainResult } from './projectionScheduler.ts'

/** Says why a variant doesn't follow its words, or does so badly. */
export interface ProjectionNotice extends VariantAddress {
  kind: 'stale' | 'degraded' | 'eroded' | 'detached'
  note: string
  impossible?: ImpossibleReason
}
const detachedNote = "Edited by hand — this slide is a design now and won't follow theme changes."

/** The recorded notices of a slide, and one for each of its variants that was edited by hand. */
export function noticesOfSlide(slide: StoreSlide, recorded: readonly ProjectionNotice[] = []): ProjectionNotice[] {
  const isDetached = (key: string) => slide.variants[key]?.projection?.origin === 'detached'
  const own = recorded.filter(({ slideId, variantKey }) => slideId === slide.id && !isDetached(variantKey))
  const detached = Object.keys(slide.variants).filter(isDetached)
  return [
    ...own,
    ...detached.map((variantKey) => ({ slideId: slide.id, variantKey, kind: 'detached' as const, note: detachedNote })),
  ]
}
export const mostUrgentNotice = (notices: readonly ProjectionNotice[]): ProjectionNotice | undefined =>
  notices.find(({ kind }) => kind === 'eroded') ?? notices.find(({ impossible }) => impossible) ?? notices[0]

/** Only what shows on the slide is worth a word. */
const degradedNotes: Record<string, string> = {
  'overflow-truncated': 'Some words did not fit their box and were cut off.',
  'below-legibility-floor': 'The words overflow their box even at the smallest readable size.',
  'theme-missing': 'The theme has no layout for these words, so a plain box is used.',
  'slot-degraded': 'The theme has no box of its own for some of these words.',
  'mark-dropped': 'A mark on the words could not be placed.',
  'font-substituted': 'A font of the theme is missing, so another stands in.',
}
export function noticesOfDrain(
  { verdicts, degraded, eroded }: ProjectionDrainResult,
  hasWrite: (place: VariantAddress) => boolean,
) {
  const notice = ({ slideId, variantKey }: VariantAddress, kind: ProjectionNotice['kind'], note: string) => ({
    slideId,
    variantKey,
    kind,
    note,
  })
  const held = verdicts.filter((one) => ['hold-loud', 'refuse-edit'].includes(one.action) && !hasWrite(one))
  const notices: ProjectionNotice[] = [
    ...held.map((one) => ({
      ...notice(one, 'stale', one.note),
      ...(one.impossible && { impossible: one.impossible }),
    })),
    ...degraded.map((one) => notice(one, 'degraded', one.flags.flatMap((flag) => degradedNotes[flag] ?? []).join(' '))),
    ...eroded.map((one) =>
      notice(one, 'eroded', "An older version of Hesk Editor dropped this slide's re-themeable words."),
    ),
  ]
  return notices.filter(({ note }) => note)
}

export function erosionNoticeText(slides: number, candidates: number): string {
  const lost = `An older version of Hesk Editor dropped the re-themeable words behind ${slides} ${slides === 1 ? 'slide' : 'slides'}.`
  if (!candidates)
    return `${lost} They still look exactly right, but they can no longer be re-flowed for a new theme, and no earlier version on this computer has the words to put back.`
  const holders =
    candidates === 1 ? 'earlier version on this computer still has' : 'earlier versions on this computer still have'
  return `${lost} ${candidates} ${holders} them, verified as the same words — you can put them back.`
}
