/*
 * Checks the pure functions behind the font list: merging the sources, searching and filtering,
 * splitting into sections and placing the popover. The cases work on small literal lists, and the
 * classifications come from a made-up lookup.
 */
import { expect, test } from 'vitest'
import { filterFontChoices, listFontChoices, noFacets, placePopover, sectionFontChoices } from './fontChoices.ts'
import { mergeFontClassifications } from './fontClasses.ts'

/**
 * Inter and Lora each stand in two sources, which puts the rule of the first origin to the test.
 */
const sources = { value: 'Mine', curated: ['Inter', 'Lora'], installed: ['Inter', 'Zed'], popular: ['Abel', 'Lora'] }

// "Mine" is excluded and still listed, because it is the current value; "Zed" is not.
test('every family is listed once under its first origin, and the current one always', () => {
  expect(
    listFontChoices({ ...sources, excluded: ['Zed', 'Mine'] }).map(({ family, origin }) => [family, origin]),
  ).toEqual([
    ['Abel', undefined],
    ['Inter', 'core'],
    ['Lora', 'core'],
    ['Mine', undefined],
  ])
  expect(listFontChoices({ ...sources, curatedOnly: true }).map((choice) => choice.family)).toEqual([
    'Inter',
    'Lora',
    'Mine',
  ])
})

test('search and filters narrow the list; recent families stand apart only without them', () => {
  const choices = listFontChoices(sources)
  const look = (family: string) => ({
    ...mergeFontClassifications(family, null, null),
    structure: family === 'Lora' ? 'serif' : 'sans',
    feelings: { calm: family === 'Zed' ? 0.9 : 0.2 },
  })
  const names = (facets: Partial<typeof noFacets>, search = '') =>
    filterFontChoices(choices, search, { ...noFacets, ...facets }, look).map((choice) => choice.family)
  // The search is trimmed and ignores case, and "in" also sits inside "Mine".
  expect(names({}, ' IN ')).toEqual(['Inter', 'Mine'])
  expect(names({ structures: ['serif'] })).toEqual(['Lora'])
  // All five families have some calm, so none drops out; Zed leads with 0.9 against 0.2.
  expect(names({ feelings: ['calm'] })[0]).toBe('Zed')
  // "Gone" isn't among the choices and is dropped. Zed moves to the recent ones, which leaves four
  // of five.
  expect(
    sectionFontChoices(choices, ['Zed', 'Gone'], false).map(({ heading, choices: { length } }) => [heading, length]),
  ).toEqual([
    ['Recent', 1],
    ['All fonts', 4],
  ])
  expect(sectionFontChoices(choices, ['Zed'], true)).toHaveLength(1)
})

test('the list opens where there is room for it', () => {
  const view = { width: 1000, height: 600 }
  expect(placePopover({ left: 50, top: 100, bottom: 130 }, view)).toEqual({ left: 50, top: 134, maxHeight: 462 })
  // Below are 600 - 530 - 8 = 62, above 500 - 8 = 492, so it opens upwards. The left edge is held
  // at 1000 - 260 - 8 = 732.
  expect(placePopover({ left: 950, top: 500, bottom: 530 }, view)).toEqual({ left: 732, bottom: 104, maxHeight: 492 })
})
