import { fallbackRolesOf } from '../../content/pour/designRoles.ts'

/** A template that a slide may take. */
export interface TemplateCandidate {
  slideId: string
  role?: string
  templateForGame?: string
}
export interface PickOptions {
  /** The design roles whose templates stand in for those of a role that has none, in order. */
  fallbackRoles?: (role: string) => readonly string[]
  /** Tried last, also for a slide without a role. */
  terminalRoles?: readonly string[]
  /** A slide that matched nothing gets no template, rather than the first one. */
  noLastResort?: boolean
}
interface Restyled {
  designRole?: string
  tier?: unknown
  game?: unknown
}

/** Templates made for the slide's game; without any, those that are made for none. */
function forGame(candidates: readonly TemplateCandidate[], game: unknown): TemplateCandidate[] {
  const gameId = (game as { gameId?: string } | null | undefined)?.gameId
  const own = gameId ? candidates.filter((one) => one.templateForGame === gameId) : []
  return own.length ? own : candidates.filter((one) => !one.templateForGame)
}

/** `index` is the slide's place among those that are restyled: it goes through the templates of one role in turn. */
export function pickTemplateForSlide(
  slide: Restyled,
  candidates: readonly TemplateCandidate[],
  index: number,
  groupTemplateSlideId?: string,
  options: PickOptions = {},
): TemplateCandidate | null {
  if (!candidates.length || slide.tier === 'overlay') return null
  const bound = candidates.find((one) => one.slideId === groupTemplateSlideId)
  if (bound) return bound
  if (groupTemplateSlideId) {
    const notice = '[themes] group template slideId not in candidates — falling back to role resolution'
    console.warn(notice, { groupTemplateSlideId })
  }
  const ofRole = (role: string) => candidates.filter((one) => one.role === role)
  const { designRole } = slide
  const { fallbackRoles = fallbackRolesOf, terminalRoles = [] } = options
  const own = designRole ? forGame(ofRole(designRole), slide.game) : []
  const others = [...(designRole ? fallbackRoles(designRole) : []), ...terminalRoles].map(ofRole)
  const fitting = [own, ...others].find((list) => list.length)
  if (fitting) return fitting[index % fitting.length]!
  return options.noLastResort ? null : candidates[0]!
}
