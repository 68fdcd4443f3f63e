import { contentSourceVersion, projectorVersion } from '../../model/contentRules.ts'
import type { ContentSource, ProjectionStamp } from '../../model/records.ts'
import { fontPinKey } from './fontPins.ts'

export type ProjectionTrigger = 'load' | 'edit'
/** Why words can't be laid out anew here. */
export type ImpossibleReason = 'projector-older' | 'theme-missing' | 'source-too-new'
export interface ProjectionDecisionInput {
  projection: ProjectionStamp | undefined
  source: ContentSource | undefined
  /** Of the words as they are now. */
  contentHash?: string
  themeResolves: boolean
  themeVersion?: string | undefined
  /** The file's. */
  themeId?: string | undefined
  themeChangeConsented?: boolean | undefined
  availableFontPins?: ReadonlySet<string>
  trigger: ProjectionTrigger
}
export interface ProjectionDecision {
  /** The loud ones tell the user. */
  action: 'hold' | 'hold-loud' | 'refuse-edit' | 'reproject' | 'reproject-loud'
  row: number
  note: string
  impossible?: ImpossibleReason
}

const oldText = 'so editing the words here would leave the slide showing the old text.'
const refusalNotes: Record<ImpossibleReason, string> = {
  'projector-older': `This slide was laid out by a newer version of Hesk Editor, ${oldText}`,
  'theme-missing': `This slide's theme isn't in this library, ${oldText}`,
  'source-too-new': `This slide was written by a newer version of Hesk Editor, ${oldText}`,
}
const notes = {
  stuck:
    'The words on this slide changed, but it cannot be re-flowed on this version — the screen still shows the older text.',
  words: 'Slides re-flowed to match the words you changed.',
  newer: 'Projected by a newer version of Hesk Editor. Left exactly as saved.',
  noTheme: "This slide's theme isn't in this library. Left exactly as saved.",
  version: 'Slides re-flowed for this version.',
  template: 'Slides re-flowed — the theme template changed.',
  applied: 'Slides re-flowed for the theme you applied.',
  otherTheme: 'Projected from a different theme; this file now uses another one.',
  unknownTheme: "This slide doesn't record which theme laid it out. Apply your theme to re-flow it.",
  fontBack: 'Slides re-flowed — the theme font is available again.',
  fontGone: 'A font this slide was laid out with is missing. Showing the saved layout.',
}

function whyImpossible({ projection, themeResolves, source }: ProjectionDecisionInput): ImpossibleReason | undefined {
  if ((projection?.projectorVersion ?? 0) > projectorVersion) return 'projector-older'
  if (!themeResolves) return 'theme-missing'
  return (source?.v ?? 0) > contentSourceVersion ? 'source-too-new' : undefined
}
const differ = (a: string | undefined, b: string | undefined) =>
  typeof a === 'string' && typeof b === 'string' && a !== b

/** Whether a variant keeps its saved layout or is laid out anew. The first row that applies decides. */
export function decideProjectionAction(input: ProjectionDecisionInput): ProjectionDecision {
  const { projection: stamp, themeId, availableFontPins: fonts, themeChangeConsented: isConsented } = input
  const isEdit = input.trigger === 'edit'
  const impossible = whyImpossible(input)
  const hold = (row: number, note = ''): ProjectionDecision => ({ action: note ? 'hold-loud' : 'hold', row, note })
  const reproject = (row: number, note: string): ProjectionDecision =>
    isEdit ? { action: 'reproject', row, note: '' } : { action: 'reproject-loud', row, note }
  if (stamp?.origin !== 'projected') return hold(0)
  if (differ(input.contentHash, stamp.contentHash)) {
    if (!impossible) return reproject(2, notes.words)
    return {
      ...(isEdit ? { action: 'refuse-edit', row: 1, note: refusalNotes[impossible] } : hold(1, notes.stuck)),
      impossible,
    }
  }
  if (impossible)
    return { ...(impossible === 'theme-missing' ? hold(4, notes.noTheme) : hold(3, notes.newer)), impossible }
  if ((stamp.projectorVersion ?? Infinity) < projectorVersion) return reproject(5, notes.version)
  const isSameTheme = typeof stamp.themeId === 'string' && !differ(themeId, stamp.themeId)
  if (isSameTheme && differ(input.themeVersion, stamp.themeVersion)) return reproject(6, notes.template)
  if (themeId && !isSameTheme)
    return isConsented ? reproject(7, notes.applied) : hold(7, stamp.themeId ? notes.otherTheme : notes.unknownTheme)
  const pins = fonts ? (stamp.fonts ?? []) : []
  if (pins.some((pin) => pin.substituted && fonts!.has(fontPinKey(pin)))) return reproject(8, notes.fontBack)
  if (pins.some((pin) => !pin.substituted && !fonts!.has(fontPinKey(pin))) && !isConsented)
    return hold(9, notes.fontGone)
  return isConsented ? reproject(10, notes.applied) : hold(10)
}
