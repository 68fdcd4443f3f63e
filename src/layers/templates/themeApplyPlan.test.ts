import { expect, it } from 'vitest'
import type { StoreSlide } from '../../model/records.ts'
import { pickTemplateForSlide } from './pickTemplate.ts'
import { planThemeApply } from './themeApplyPlan.ts'

const slide = (id: string, designRole?: string, format = 'hd', more: object = {}) =>
  ({ id, name: id, designRole, variants: { [`en.${format}.main`]: {} }, ...more }) as unknown as StoreSlide
const plan = (...slides: StoreSlide[]) =>
  planThemeApply({
    fileId: 'f',
    themeId: 't',
    themeName: 'Stage',
    slides,
    templates: [slide('T', 'title')],
    pickTemplate: pickTemplateForSlide,
    projectedNote: () => 'Laid out by a newer version.',
  })

it.each([
  [[slide('a'), slide('b'), slide('c')], '“Stage” is now the theme — 3 slides left as designed'],
  [[slide('a', 'title', 'square')], '“Stage” has no layouts for this design’s screen format'],
  [[slide('a', 'title', 'square'), slide('b', 'lyrics')], '“Stage” changed nothing — 1 of 2 slides have'],
  [[slide('a'), slide('b', 'lyrics')], '“Stage” changed nothing — 1 slide left as designed (no role), 1 slide with'],
  [[slide('b', 'lyrics')], '“Stage” has no templates for these slides’ roles'],
])('says why nothing would change', (slides, reason) => {
  const { isNoOp, noOpReason } = plan(...slides)
  expect(isNoOp).toBe(true)
  expect(noOpReason).toContain(reason)
})

it('lists the slides in their order, each with what happens to it', () => {
  const words = { contentSource: {}, variants: { 'en.hd.main': { projection: { origin: 'projected' } } } }
  const { rows, counts, isNoOp } = plan(slide('a'), slide('song', 'lyrics', 'hd', words), slide('b', 'title', '16:9'))
  expect(rows.map(({ slideId, effect }) => [slideId, effect])).toEqual([
    ['a', 'designed'],
    ['song', 'untouched'],
    ['b', 'restyle'],
  ])
  expect(rows[1]!.reason).toBe('Laid out by a newer version.')
  expect(counts).toEqual({ reproject: 0, restyle: 1, designed: 1, untouched: 1 })
  expect(isNoOp).toBe(false)
})
