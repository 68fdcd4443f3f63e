import { beforeEach, expect, it, vi } from 'vitest'
import { createDefaultSlideForRole } from '../../content/layouts/defaultRoleLayouts.ts'
import { withWords } from '../../content/pour/pourItem.ts'
import { builtInThemes } from '../../layers/templates/builtInThemes.ts'
import { builtInCanvasFormat } from '../../model/canvasFormats.ts'
import type { HeskSlide, StoreSlide } from '../../model/records.ts'
import { resolveVariantForFormat, type FormatRequest } from './formatFallback.ts'
import { pourSlide } from './pourSlide.ts'

const onDisk = vi.hoisted(() => new Map<string, unknown[]>())
vi.mock('../projectFolder/project/folderReaders.ts', () => ({
  loadProjectSlides: async (path: string) => onDisk.get(path) ?? [],
}))
vi.mock('../projectFolder/library/slideGroups.ts', () => ({
  loadSlideGroups: async () => {},
  findSlideGroup: () => null,
}))
vi.mock('./textEngine.ts', async () => ({
  textEngine: (await import('../../content/pour/engineFixture.ts')).engine,
  laidOutHeight: () => 200,
  ensurePourFontsReady: async () => {},
}))
vi.spyOn(console, 'warn').mockImplementation(() => {})
const built = new Map(builtInThemes.map((theme) => [theme.key, theme.build().slides]))
beforeEach(() => built.forEach((slides, key) => onDisk.set(key, slides)))

const hd = { width: 1920, height: 1080 }
const themeOf = (id: string) => ({ id, projectPath: id })
function sung(content: string, sectionName: string): HeskSlide {
  const slide = createDefaultSlideForRole('lyrics', hd)
  const variant = slide.variants['en.hd.main']!
  variant.layers = [withWords(variant.layers[0]!, { content, sectionName, sectionId: sectionName })]
  return slide
}
const [verse, chorus] = [sung('one', 'Verse 2'), { ...sung('two', 'Chorus'), order: 1 }]
const show = (formatId: string, more: Partial<FormatRequest> = {}) =>
  resolveVariantForFormat({
    slide: verse,
    file: { slides: [verse, chorus] },
    formatId,
    format: builtInCanvasFormat(formatId)!,
    ...more,
  })
const wordsOf = (found: { variant: { layers: StoreSlide['layers'] } } | null) =>
  found!.variant.layers.flatMap(({ text }) => (text?.content as string) || [])

it.each([
  ['hd', { theme: themeOf('paper') }, 'authored', ['one']],
  ['uhd-4k', {}, 'authored', ['one']],
  ['vertical', { theme: themeOf('paper') }, 'reformat', ['one']],
  ['uhd-4k', { theme: themeOf('paper'), forceTheme: true }, 'theme', ['one']],
  ['hd', { theme: themeOf('masks'), forceTheme: true }, 'authored', ['one']],
  ['broadcast', { theme: themeOf('paper') }, 'theme', ['one']],
  ['broadcast', { theme: themeOf('stage-screens') }, 'program-default', ['one']],
  ['stage', { theme: themeOf('paper') }, 'theme', ['one', 'two', 'Verse 2', 'Chorus']],
  ['stage', {}, 'program-default', ['one', 'two', 'Verse 2', 'Chorus']],
  ['stage', { slide: chorus }, 'program-default', ['two', 'Chorus']],
])('shows a slide on %s with %o', async (formatId, more, source, words) => {
  const found = await show(formatId, more)
  expect([found!.source, wordsOf(found)]).toEqual([source, words])
})

it('gives all slides of a song the one size at which its lines stay whole in a forced theme', async () => {
  const withLine = (lyrics: string) => {
    const slide = sung(lyrics, 'Verse')
    Object.assign(slide.variants['en.hd.main']!.layers[0]!.text!, { songLines: [{ id: 'l', lyrics, chords: [] }] })
    return slide
  }
  const sizesOf = (slides: HeskSlide[]) =>
    Promise.all(
      slides.map(async (slide) => {
        const found = await show('hd', { theme: themeOf('paper'), forceTheme: true, slide, file: { slides } })
        return found!.variant.layers.find(({ text }) => text?.content)!.text!.fontSize
      }),
    )
  const [usual] = await sizesOf([withLine('Amen')])
  const [short, long] = await sizesOf([withLine('Amen'), withLine('Amazing grace, how sweet the sound of it')])
  expect(long).toBeLessThan(usual!)
  expect(short).toBe(long)
})

it('shows the stage layout that was chosen', async () => {
  const chosen = (name: string) => {
    const stageTemplateRef = { slideId: built.get('stage-screens')!.find((slide) => slide.name === name)!.id }
    return show('stage', { theme: themeOf('stage-screens'), slide: { ...verse, stageTemplateRef, notes: 'Breathe' } })
  }
  expect(wordsOf(await chosen('Teleprompter'))).toEqual(['Verse 2', 'one', 'Chorus', 'two'])
  expect(wordsOf(await chosen('Notes'))).toEqual(['Breathe', 'Notes', 'one', 'Chorus · two'])
  expect(wordsOf(await chosen('Presentation'))).toEqual(['one'])
})

it('leaves a design and an empty slide as they are, whatever theme is forced', async () => {
  const forced = { theme: themeOf('paper'), forceTheme: true }
  expect((await show('hd', { ...forced, slide: { ...verse, designRole: undefined } }))!.source).toBe('authored')
  expect((await show('broadcast', { ...forced, slide: createDefaultSlideForRole('blank', hd) }))!.source).toBe(
    'primary',
  )
})

it('says when the theme was made for another kind of screen, and outlives its folder', async () => {
  const forced = { theme: themeOf('stage-screens'), forceTheme: true }
  expect((await show('hd', forced))!.intentFallback).toEqual({ wantedIntent: 'presentation', templateRole: 'lyrics' })
  onDisk.clear()
  expect((await show('stage', forced))!.source).toBe('theme')
})

const target = { canvasSize: hd, formats: ['hd', 'vertical'].map((id) => builtInCanvasFormat(id)!) }
it('pours from the brand before the theme, and from a plain slide without either', async () => {
  const brandTemplates = [
    { slide: { ...verse, createdAt: 0, layers: [] } as unknown as StoreSlide, designRole: 'quote' },
  ]
  const request = { role: 'quote', fields: { body: 'Be kind' }, target, brandTemplates, theme: themeOf('paper') }
  const pours = await Promise.all(
    [{}, { skipBrandTemplates: true }, { brandTemplates: [], theme: themeOf('masks') }].map((more) =>
      pourSlide({ ...request, ...more }),
    ),
  )
  expect(pours.map(({ templateSource }) => templateSource)).toEqual(['brand', 'theme', 'role-default'])
  for (const { slides } of pours)
    expect(Object.values(slides[0]!.variants).map((variant) => wordsOf({ variant }))).toEqual([
      ['Be kind'],
      ['Be kind'],
    ])
})

it('pours a long passage over several slides, each with its reference and layers of its own', async () => {
  const text = 'The Lord is my shepherd, I shall not want. '.repeat(12).trim()
  const { slides } = await pourSlide({
    role: 'scripture',
    fields: { text, reference: 'Psalm 23' },
    target,
    theme: themeOf('paper'),
  })
  const words = slides.map((slide) => wordsOf({ variant: slide }))
  expect([
    words.map(([body]) => body).join(' '),
    words.at(-1)![1],
    slides.at(-1)!.name.endsWith(`(${slides.length})`),
  ]).toEqual([text, 'Psalm 23', true])
  expect(slides[0]!.layers[0]!.id).not.toBe(slides[1]!.layers[0]!.id)
})

it('pours a name into the overlay that is made for it', async () => {
  const { slides, templateSlide } = await pourSlide({
    role: 'nameplate',
    fields: { heading: 'Ada' },
    target,
    theme: themeOf('paper'),
  })
  expect([templateSlide!.name, slides[0]!.tier, wordsOf({ variant: slides[0]! })]).toEqual([
    'Nameplate',
    'overlay',
    ['Ada'],
  ])
})
