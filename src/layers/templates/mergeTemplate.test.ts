/*
 * Vitest cases for pouring a slide's words and pictures into a template, and for choosing that
 * template. Small builders make layers and slides as plain records; `merge` then runs
 * mergeTemplateIntoTarget on a slide with id `x`, and the assertions find the template's boxes by
 * role, since lent layers get new ids. Cases that need several formats, several languages or
 * another engine call mergeTemplateIntoTarget themselves. One case feeds the result of a first
 * merge into a second, and the last calls pickTemplateForSlide alone.
 */
import { expect, it } from 'vitest'
import { engine } from '../../content/pour/engineFixture.ts'
import { createFill } from '../../fills/createFill.ts'
import type { StoreSlide } from '../../model/records.ts'
import { createMainVariant } from '../../model/slides.ts'
import { textEngine } from '../../services/content/textEngine.ts'
import { buildStructuredText } from '../../text/structuredText.ts'
import { clicksOfLayer } from '../buildSteps.ts'
import { createShapeLayer, createTextLayer } from '../factories.ts'
import type { Layer } from '../layer.ts'
import { textBindingOf } from '../textBinding.ts'
import { mergeTemplateIntoTarget } from './mergeTemplate.ts'
import { pickTemplateForSlide } from './pickTemplate.ts'

const hd = { width: 1920, height: 1080 }
/**
 * Role, depth and the like in `more` override the defaults, but a `text` in it would be lost: that
 * field is rebuilt last. Cases that need other text fields set them on the finished layer.
 */
const text = (id: string, content: string, more: Partial<Layer> = {}, fontSize = 40): Layer => {
  const layer = createTextLayer(0, 0, content)
  return { ...layer, id, zIndex: 5, ...more, text: { ...layer.text!, fontSize } }
}
const shape = (id: string, more: Partial<Layer> = {}): Layer => ({ ...createShapeLayer(0, 0, 'rect'), id, ...more })
/**
 * The first key of `formats` becomes the primary format, and its layers also serve as the slide's
 * own `layers`.
 */
function slide(id: string, formats: Record<string, Layer[]>, more: Partial<StoreSlide> = {}): StoreSlide {
  const variants = Object.entries(formats).map(([formatId, layers]) => [
    `en.${formatId}.main`,
    createMainVariant('en', formatId, layers, hd),
  ])
  const primaryFormatId = Object.keys(formats)[0]!
  const layers = formats[primaryFormatId]!
  const place = { order: 0, createdAt: 0, primaryLanguage: 'en', primaryFormatId }
  return { id, name: id, ...place, layers, variants: Object.fromEntries(variants), ...more } as StoreSlide
}
const template = slide('t', {
  hd: [
    shape('backdrop', { zIndex: 0 }),
    text('h', 'Title', { role: 'heading', zIndex: 1 }, 120),
    text('s', 'Subtitle', { role: 'subheading', zIndex: 2 }, 60),
  ],
})
/**
 * Without `carryDecorations` mergeLayers drops the slide's own shapes, groups and unplaced
 * pictures, which later cases look for.
 */
const options = { engine, carryDecorations: true }
/**
 * An emptied box has '' as its content and a shape has none; `|| []` drops both, so exact
 * comparisons see real words alone.
 */
const wordsOf = (layers: readonly Layer[] = []) => layers.flatMap((layer) => (layer.text?.content as string) || [])
const merge = (layers: Layer[], into = template, more: Partial<StoreSlide> = {}) =>
  mergeTemplateIntoTarget(slide('x', { hd: layers }, { designRole: 'title', ...more }), into, {
    ...options,
    themeId: 'theme',
  })

it('keeps every word, whatever boxes the template has', () => {
  // None of the three has a role, so size decides: 90 goes to the heading and 30 to the
  // subheading, although Sunday comes first. The text at 20 finds no box left and must still turn
  // up.
  const merged = merge([text('a', 'Sunday', {}, 30), text('b', 'Easter', {}, 90), text('c', 'Bring a friend', {}, 20)])
  const layers = merged.layers!
  expect(layers.find(({ role }) => role === 'heading')!.text!.content).toBe('Easter')
  expect(layers.find(({ role }) => role === 'subheading')!.text!.content).toBe('Sunday')
  expect(wordsOf(layers)).toContain('Bring a friend')

  const onlyPicture = slide('p', { hd: [shape('backdrop')] })
  expect(wordsOf(merge([text('a', 'Alone')], onlyPicture).layers)).toEqual(['Alone'])
  const many = ['one', 'two', 'three', 'four'].map((word) => text(word, word, { role: 'heading' }))
  // Four headings meet two text boxes, so some may share one with a line break between them.
  // Splitting at whitespace gives single words either way, and a word poured twice would make the
  // list too long.
  expect(wordsOf(merge(many).layers).join(' ').split(/\s/).toSorted()).toEqual(['four', 'one', 'three', 'two'])
})

// The styled text is built from Hello in both rows. With Hallo it no longer matches the content,
// so the plain words win and the styles go.
it.each([
  ['Hello', true],
  ['Hallo', false],
])('keeps the words "%s", and their styles: %s', (words, isStyled) => {
  const layer = text('a', words)
  const structuredText = buildStructuredText('Hello')
  // stack sorts by zIndex, so the first layer with a role is the heading, lent at 1, not the
  // subheading at 2.
  const [heading] = merge([{ ...layer, text: { ...layer.text!, structuredText } }]).layers!.filter(({ role }) => role)
  expect(heading!.text!.content).toBe(words)
  expect(heading!.text!.structuredText).toEqual(isStyled ? structuredText : undefined)
})

it('a text that comes line by line on clicks goes on doing so', () => {
  const points = text('a', 'First\nSecond', { buildStep: 2 })
  const revealed = { ...points, text: { ...points.text!, revealBy: 'line' } }
  const heading = merge([revealed]).layers!.find(({ role }) => role === 'heading')!
  // Two lines starting at build step 2 take clicks 2 and 3.
  expect(clicksOfLayer(heading)).toEqual({ first: 2, last: 3 })
})

const repeating = (layer: Layer, layerId: string): Layer => {
  const dataBinding = { enabled: true, source: 'layer', sourceLayer: { slideId: 'x', layerId } }
  return { ...layer, text: { ...layer.text!, dataBinding } }
}
it('texts that repeat another go on doing so, in the template and on the slide', () => {
  const echo = repeating(text('echo', 'Title', { zIndex: 3 }), 'h')
  const withEcho = slide('t', { hd: [text('h', 'Title', { role: 'heading' }, 120), echo] })
  const own = [text('a', 'Easter', {}, 90), repeating(text('b', 'Easter', { y: 800 }, 20), 'a')]
  // First the follower comes from the template, whose `h` gets a new id when lent. Then it is the
  // slide's own, and `a`, which it followed, gives its words to the heading box; relinkRepeats
  // finds that box by equal content, so both texts must say Easter.
  for (const [layers, into] of [
    [own.slice(0, 1), withEcho],
    [own, template],
  ] as const) {
    const merged = merge(layers, into).layers!
    const heading = merged.find(({ role }) => role === 'heading')!
    const follower = merged.find((layer) => layer.text?.['dataBinding'])!
    expect(follower.text!.content).toBe('Easter')
    expect(textBindingOf(follower)!.sourceLayer).toEqual({ slideId: 'x', layerId: heading.id })
  }
})

it('fits the words of each language into the box of the template', () => {
  // The German words run to 15 × 30 = 450 characters against 5 in English, from one and the same
  // layer.
  const literal = { values: { en: 'Grace', de: 'Gnade um Gnade '.repeat(30) } }
  const words = text('a', '')
  const layers = [{ ...words, text: { ...words.text!, content: { literal } } }]
  const inEnglish = slide('x', { hd: layers }, { designRole: 'title' })
  const german = createMainVariant('de', 'hd', layers, hd)
  const target = { ...inEnglish, variants: { ...inEnglish.variants, 'de.hd.main': german } }
  const { variants } = mergeTemplateIntoTarget(target, template, { ...options, engine: textEngine })
  const sizeIn = (language: string) => {
    const heading = variants[`${language}.hd.main`]!.layers.find(({ role }) => role === 'heading')!.text!
    return heading.fittedFontSize ?? heading.fontSize
  }
  expect(sizeIn('de')).toBeLessThan(sizeIn('en') / 2)
})

it('takes back what the last theme lent, and nothing that the user put there', () => {
  const picture = createFill('image', { image: { src: 'x', assetHash: 'photo' } })
  const first = merge([text('a', 'Easter'), shape('mine', { zIndex: 9 }), shape('photo', { fills: [picture] })])
  // A picture in the lent backdrop changes its asset hash, so isLent no longer holds and the layer
  // counts as the user's.
  const filled = first.layers!.map((layer) =>
    layer.name === 'rect shape' && layer.templateProvenance
      ? { ...layer, shape: { ...layer.shape!, fills: [picture] } }
      : layer,
  )
  // Untouched, the old backdrop goes: `mine`, `photo` and the new `other` make 3. Filled, it stays
  // as a fourth.
  for (const [layers, shapes] of [
    [first.layers!, 3],
    [filled, 4],
  ] as const) {
    const again = merge(layers, slide('u', { hd: [shape('other'), text('h2', 'Title', { role: 'heading' })] })).layers!
    expect(wordsOf(again)).toEqual(['Easter'])
    expect(again.filter(({ type }) => type === 'shape')).toHaveLength(shapes)
    // `mine` started at 9, above the text at 5, so stack puts it on top in both merges, whatever
    // numbers it hands out.
    expect(again.at(-1)!.id).toBe('mine')
  }
})

it('leaves groups of the slide whole and other formats alone', () => {
  const group: Layer = { ...shape('g'), type: 'group', group: {} }
  const layers = [group, text('inside', 'Answer A', { parentId: 'g' }), text('a', 'Question')]
  const target = slide('x', { hd: layers, square: [text('q', 'Square')] }, { designRole: 'title' })
  const { variants } = mergeTemplateIntoTarget(target, template, options)
  expect(variants['en.hd.main']!.layers.find(({ id }) => id === 'inside')).toMatchObject({ parentId: 'g' })
  // `toBe` asks for the same object, not an equal copy. An empty square format would have taken
  // the template's first variant instead.
  expect(variants['en.square.main']).toBe(target.variants['en.square.main'])
})

it('gives two slides layers of their own', () => {
  const ids = [merge([text('a', 'A')]), merge([text('b', 'B')])].flatMap(({ layers }) => layers!.map(({ id }) => id))
  // Both merges lend the same template, so ids copied from it would occur twice.
  expect(new Set(ids).size).toBe(ids.length)
})

it('goes through the templates of a role in turn, and leaves what fits none', () => {
  const candidates = [
    { slideId: 'A', role: 'lyrics' },
    { slideId: 'B', role: 'lyrics' },
    { slideId: 'G', role: 'generic' },
    { slideId: 'Q', role: 'lyrics', templateForGame: 'quiz' },
  ]
  const pick = (fields: object, index = 0, group?: string) =>
    pickTemplateForSlide(fields, candidates, index, group, {
      noLastResort: true,
      fallbackRoles: (role) => (role === 'kids' ? ['event', 'generic'] : []),
    })?.slideId
  // forGame leaves out Q, which is made for a game, so the turn is index % 2 and not % 3.
  expect([0, 1, 2, 3].map((index) => pick({ designRole: 'lyrics' }, index))).toEqual(['A', 'B', 'A', 'B'])
  expect(pick({ designRole: 'lyrics', game: { gameId: 'quiz' } })).toBe('Q')
  expect(pick({ designRole: 'kids' })).toBe('G')
  // With `noLastResort` a role without templates gives null, which `?.` turns into undefined;
  // otherwise A, the first candidate, would come back.
  expect(pick({ designRole: 'blank' })).toBeUndefined()
  expect(pick({ designRole: 'lyrics', tier: 'overlay' })).toBeUndefined()
  // A group's template is taken before roles are looked at, so a slide without one gets it too.
  expect(pick({}, 0, 'B')).toBe('B')
})
