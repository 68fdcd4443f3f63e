/*
 * Holds the logic of the font list apart from its drawing. listFontChoices merges the sources into
 * one sorted list, filterFontChoices narrows it by search and facets, and sectionFontChoices sets
 * the recent families apart. Later steps pass on the same choice objects and return new arrays, so
 * the input lists stay as they were. The recent families are kept in local storage, and
 * placePopover works out where the list opens.
 */
import { readLocal, writeLocal } from '../app/localValues.ts'
import type { FontClassification } from './fontClasses.ts'

export interface FontChoice {
  family: string
  origin?: 'core' | 'installed'
}
export const originLabels = { core: 'Core', installed: 'Installed' } as const

export interface FontSources {
  value: string
  excluded?: readonly string[]
  curated: readonly string[]
  installed: readonly string[]
  popular: readonly string[]
  curatedOnly?: boolean
}

/** Every family once, under its first origin, by name. The current one is listed in any case. */
export function listFontChoices(sources: FontSources): FontChoice[] {
  const { value, excluded = [], curated, installed, popular, curatedOnly } = sources
  const choices = new Map<string, FontChoice>()
  // The order of the calls decides the origin, as a family that is already listed is skipped. One
  // that is both curated and installed therefore shows as core.
  const add = (families: readonly string[], origin?: FontChoice['origin']) => {
    for (const family of families)
      if (!choices.has(family) && !excluded.includes(family)) choices.set(family, { family, origin })
  }
  add(curated, 'core')
  if (!curatedOnly) {
    add(installed, 'installed')
    add(popular)
  }
  // Runs last and past the exclusions, so the current family can be shown even if no source has
  // it. It gets no origin then.
  if (value && !choices.has(value)) choices.set(value, { family: value })
  return Array.from(choices.values()).sort((a, b) => a.family.localeCompare(b.family))
}

export interface FontFacets {
  structures: string[]
  feelings: string[]
}
export const noFacets: FontFacets = { structures: [], feelings: [] }
export const hasFacets = ({ structures, feelings }: FontFacets): boolean => structures.length + feelings.length > 0

/** Families that show any of the chosen feelings, the strongest first; not yet classified ones wait outside. */
export function filterFontChoices(
  choices: readonly FontChoice[],
  search: string,
  facets: FontFacets,
  classificationOf: (family: string) => FontClassification | undefined,
): FontChoice[] {
  const wanted = search.trim().toLowerCase()
  const found = choices.filter(({ family }) => family.toLowerCase().includes(wanted))
  if (!hasFacets(facets)) return found
  // Adds up the chosen feelings: 0.5 for one and 0.3 for another give 0.8. A missing feeling or
  // classification counts as 0.
  const strength = (family: string) =>
    facets.feelings.reduce((total, feeling) => total + (classificationOf(family)?.feelings[feeling] ?? 0), 0)
  // Structures and feelings must both fit, but within each group one match is enough. With
  // structures alone all strengths are 0, and the stable sort keeps the order of the list.
  return found
    .filter(({ family }) => {
      const { structures, feelings } = facets
      const own = classificationOf(family)
      return (
        own && (!structures.length || structures.includes(own.structure)) && (!feelings.length || strength(family) > 0)
      )
    })
    .toSorted((a, b) => strength(b.family) - strength(a.family))
}

const recentKey = 'hesk-recent-fonts'
const recentLimit = 6
/**
 * What is stored may have any shape, so anything but an array counts as empty and entries that
 * aren't strings are dropped.
 */
export const readRecentFonts = (): string[] => {
  const stored = readLocal<unknown>(recentKey)
  return Array.isArray(stored) ? stored.filter((family) => typeof family === 'string') : []
}
/**
 * Choosing a family again moves it to the front without a double. With six stored, a new one
 * pushes out the oldest.
 */
export const rememberRecentFont = (family: string): void =>
  void writeLocal(recentKey, [family, ...readRecentFonts().filter((one) => one !== family)].slice(0, recentLimit))

export interface FontSection {
  heading?: string
  choices: FontChoice[]
}
/** Recently used families first, as long as nothing is looked for. */
export function sectionFontChoices(
  choices: readonly FontChoice[],
  recent: readonly string[],
  isSearching: boolean,
): FontSection[] {
  // Keeps the order of use and passes over families that are no longer among the choices.
  const used = isSearching ? [] : recent.flatMap((family) => choices.find((choice) => choice.family === family) ?? [])
  if (!used.length) return [{ choices: Array.from(choices) }]
  // Compares by identity, which works because the recent ones were taken from this same array.
  const others = choices.filter((choice) => !used.includes(choice))
  return [{ heading: 'Recent', choices: used }, ...(others.length ? [{ heading: 'All fonts', choices: others }] : [])]
}

/**
 * Either top or bottom is set, never both. Bottom counts from the lower edge of the view, so a
 * list that opens upwards stays attached to its button whatever its height.
 */
export interface PopoverPlace {
  left: number
  top?: number
  bottom?: number
  maxHeight: number
}
const [margin, gap, leastHeight] = [8, 4, 180]
export const popoverWidth = 260

/** Below its button, or above where there is more room. */
export function placePopover(
  trigger: { left: number; top: number; bottom: number },
  view: { width: number; height: number },
): PopoverPlace {
  const below = view.height - trigger.bottom - margin
  const above = trigger.top - margin
  // Keeps the right edge inside the view first and the left margin last, so in a very narrow view
  // the left edge wins.
  const left = Math.max(margin, Math.min(trigger.left, view.width - popoverWidth - margin))
  // Goes above only if there are less than 180 below and more above: 100 below and 300 above opens
  // upwards, 200 below stays down even with 400 above. The height never falls under 180, even
  // where neither side has that much room.
  return below < leastHeight && above > below
    ? { left, bottom: view.height - trigger.top + gap, maxHeight: Math.max(leastHeight, above) }
    : { left, top: trigger.bottom + gap, maxHeight: Math.max(leastHeight, below) }
}
