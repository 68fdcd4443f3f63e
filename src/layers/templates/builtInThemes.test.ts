import { expect, it } from 'vitest'
import { createStyledTextLayer } from '../../content/layouts/styledText.ts'
import { landscapeJoinCardLayout, portraitJoinCardLayout } from '../../content/layouts/joinCard.ts'
import { bindingOf } from '../../content/pour/pourItem.ts'
import { resizeRepeatUnits } from '../../content/pour/repeatUnits.ts'
import type { Layer } from '../layer.ts'
import { buildThemeFromBrand, builtInThemes, stageStyle } from './builtInThemes.ts'

const built = builtInThemes.map((theme) => ({ ...theme, ...theme.build() }))
const variants = built.flatMap(({ key, slides }) =>
  slides.flatMap((slide) =>
    Object.entries(slide.variants).map(([address, variant]) => ({
      name: `${key} ${slide.name} ${address}`,
      ...variant,
    })),
  ),
)
const layersOf = (role: string, formatId = 'hd') =>
  built[0]!.slides.find(({ designRole }) => designRole === role)!.variants[`en.${formatId}.main`]!.layers
const overlap = (a: Layer, b: Layer) =>
  Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x) > 1 &&
  Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y) > 1

it('keeps every layer on its canvas and no two texts on each other, in every format', () => {
  const faults = variants.flatMap(({ name, layers, canvasSize }) => {
    const top = layers.filter((layer) => !layer.parentId)
    const outside = top.filter(
      ({ x, y, width, height }) => Math.min(x, y, canvasSize.width - x - width, canvasSize.height - y - height) < -1,
    )
    // Of the join address and the notice that there is none, only one shows at a time.
    const texts = top.filter((layer) => layer.text && layer.role !== 'offlineLabel')
    const covered = texts.filter((layer, at) => texts.slice(0, at).some((other) => overlap(layer, other)))
    return [...outside, ...covered].map((layer) => `${name}: ${layer.name}`)
  })
  expect(faults).toEqual([])
})

it('links only to swatches that the theme has, and to no colour on the stage', () => {
  for (const { slides, swatches } of built) {
    const linked = JSON.stringify(slides).match(/(?<="swatchId":")[^"]+/g) ?? []
    expect(swatches.map(({ id }) => id)).toEqual(expect.arrayContaining([...new Set(linked)]))
  }
  const onStage = variants.filter(({ name }) => name.startsWith('paper') && name.endsWith('.stage.main'))
  expect(JSON.stringify(onStage)).not.toMatch(/#2a2622|#f6f1e7/)
})

it('keeps a locked colour out of the theme, but not its font', () => {
  const style = { name: 'T', fontFamily: 'A', backgroundColor: '#000', textColor: '#fff', accentColor: '#f00' }
  const context = { style, tokens: stageStyle, size: { width: 100, height: 100 }, family: 'landscape' as const }
  const spec = { name: '', roleId: 'heading', content: '', x: 0, y: 0, width: 9, height: 9, fontSize: 9, zIndex: 0 }
  const { text } = createStyledTextLayer(context, { ...spec, lockColor: '#123456' })
  expect([text!.fontFamilyRef, text!.fills![0]!.colorRef]).toEqual([
    { swatchId: 'theme-t-fontTitle', source: 'project' },
    undefined,
  ])
})

it('builds the roles that are asked for, beside what every theme has', () => {
  const options = { name: 'T', roles: ['lyrics'], formatIds: ['hd', 'stage'], lyricsOverlay: true }
  const { slides } = buildThemeFromBrand({}, stageStyle, options)
  expect(slides.map(({ name, order }) => `${order} ${name}`)).toEqual([
    '0 Lyrics Template',
    '1 Notes',
    '2 Timer Focus',
    '3 Question Results',
    '9999 Question',
    '9998 Nameplate',
  ])
  expect(slides[0]!.variants['en.hd.main']!.layers).toMatchObject([{ role: 'body', x: 77 }])
  expect(() => buildThemeFromBrand({}, stageStyle, { ...options, formatIds: ['x'] })).toThrow("unknown format 'x'")
})

it('sets the facts of an event side by side on a broadcast, and the title of a sermon first', () => {
  const facts = layersOf('event', 'broadcast').filter(({ role }) =>
    ['date', 'time', 'location', 'body'].includes(role!),
  )
  expect(facts.map(({ y }) => y)).toEqual(Array(3).fill(facts[0]!.y))
  expect(facts[0]!.width / facts[1]!.width).toBeCloseTo(1.15 / 0.85, 1)
  expect(layersOf('sermon-title')[0]!.role).toBe('heading')
})

it('measures the card for joining a game', () => {
  const { card } = landscapeJoinCardLayout(1920, 1080)
  expect(
    [card.width, 1920 - card.x - card.width, portraitJoinCardLayout(1080, 1920).plate.width].map(Math.round),
  ).toEqual([536, 54, 324])
})

it.each([2, 6])('gives a scoreboard %i teams, numbered and within its row', (count) => {
  const { layers } = resizeRepeatUnits(layersOf('scoreboard'), count)
  const [grid, ...teams] = layers.filter(({ type }) => type === 'frame')
  expect(teams.map(({ name }) => name).at(-1)).toBe(`Team ${count}`)
  expect(bindingOf(layers.find(({ role }) => role === `score${count}`)!)!.template).toBe(`{orvane.rank${count}.score}`)
  expect(Math.abs(teams[0]!.x - (grid!.width - teams.at(-1)!.x - teams.at(-1)!.width))).toBeLessThan(3)
  expect([teams[0]!.x >= 0, new Set(layers.map(({ id }) => id)).size]).toEqual([true, layers.length])
})
