import { zipSync } from 'fflate'
import { afterEach, expect, it, vi } from 'vitest'
import type { SongLine } from '../../../content/songs/song.ts'
import { lineToChordPro } from '../../../content/songs/writeChordPro.ts'
import { collectAssetPaints } from '../../../model/mediaSpots.ts'
import { elementsOf, textSlide } from '../presentationFixture.ts'
import { ShapeType } from '../schema/enumerations.ts'
import { MediaElement } from '../schema/media.ts'
import { Cue, Presentation } from '../schema/presentation.ts'
import { Graphics_Element } from '../schema/slides.ts'
import { buildProPresenterPresentation } from '../writing/buildPresentation.ts'
import { extractCueChordText } from './chordText.ts'
import { importElement, importMediaFill } from './importElement.ts'
import { ProPresenterImporter } from './ProPresenterImporter.ts'
import { repairBundleCentralDirectory } from './repairBundle.ts'
import { resolveImportedSlideMedia } from './resolveImportedSlideMedia.ts'

afterEach(() => void vi.unstubAllGlobals())

const slides = [textSlide('Verse', 'a'), textSlide('Chorus', 'b')]
const file = buildProPresenterPresentation({ name: 'Song', slides })
const words = async (bytes: Uint8Array) =>
  (await ProPresenterImporter.import(bytes)).slides.map(
    ({ name, layers }) => `${name}:${layers[0]!.text!.content as string}`,
  )

it('reads what the builder writes: look, box, notes and the facts of the song', async () => {
  const text = {
    text: 'Hi',
    x: 1,
    y: 2,
    width: 30,
    height: 40,
    rotation: 5,
    fontSize: 50,
    fontWeight: 700,
    verticalAlign: 'bottom',
    color: { r: 255, g: 0, b: 0 },
    inset: { top: 7 },
    backgroundScope: 'lines-uniform',
    backgroundAdjust: { padX: 3 },
    backgroundFill: { type: 'color', color: '#00f', opacity: 0.5 },
    effects: { dropShadow: { enabled: true, angle: 315, distance: 4, size: 6, opacity: 75, color: '#000' } },
  }
  const {
    slides: [slide],
    context,
  } = await ProPresenterImporter.import(
    buildProPresenterPresentation({
      name: 'Song',
      slides: [
        {
          ...textSlide('Verse', '', { textLayers: [text], backgroundMedia: { absolutePath: '/m/a b.mov' } }),
          notes: 'Slowly',
        },
      ],
      groupColors: { Verse: '#abc' },
      arrangement: ['Verse', 'Verse'],
      ccli: { ccliNumber: '7', publisher: 'P', copyrightYear: 2020 },
    }),
  )
  expect(slide).toMatchObject({ name: 'Verse', sectionColor: '#aabbcc', notes: 'Slowly' })
  expect(slide!.layers).toMatchObject([
    {
      x: 1,
      y: 2,
      width: 30,
      height: 40,
      rotation: 5,
      opacity: 1,
      effects: { shadows: [{ angle: 45, distance: 4, blur: 6, opacity: 0.75 }] },
      text: {
        content: 'Hi',
        fontSize: 50,
        fontWeight: 'bold',
        verticalAlign: 'bottom',
        inset: { top: 7 },
        fills: [{ color: '#0000ff', opacity: 0.5, scope: 'lines-uniform', adjust: { padX: 3 } }, { color: '#ff0000' }],
      },
    },
    { tier: 'background', shape: { fills: [{ type: 'video', video: { src: '/m/a b.mov' } }] } },
  ])
  expect(context).toMatchObject({
    ccli: '7',
    copyright: '© 2020 P',
    arrangements: [{ name: 'Default', slideIds: ['Verse', 'Verse'] }],
  })
})

it('follows the selected arrangement, else the groups, whatever order the cues lie in', async () => {
  const arranged = buildProPresenterPresentation({ name: 'Song', slides, arrangement: ['Chorus', 'Verse', 'Chorus'] })
  expect(await words(arranged)).toEqual(['Chorus:b', 'Verse:a', 'Chorus:b'])
  const shuffled = Presentation.decode(file)
  shuffled.cues.reverse()
  expect(await words(Presentation.encode(shuffled).finish())).toEqual(['Verse:a', 'Chorus:b'])
})

it('counts hidden elements in the stack, and shows none', async () => {
  const textLayers = [{ text: 'a' }, { text: 'b' }, { text: 'c' }]
  const presentation = Presentation.decode(
    buildProPresenterPresentation({ name: '', slides: [textSlide('', '', { textLayers })] }),
  )
  elementsOf(presentation.cues[0]!)[1]!.hidden = true
  const {
    slides: [slide],
  } = await ProPresenterImporter.import(Presentation.encode(presentation).finish())
  expect(slide!.layers.map(({ zIndex }) => zIndex)).toEqual([3, 1])
})

const [rtfData, color] = [new TextEncoder().encode('{\\rtf1 }'), { red: 1, alpha: 1 }]
it.each([
  [{}, null],
  [
    { text: { rtfData }, fill: { color } },
    { type: 'text', text: { fills: [{ color: '#ffffff' }] } },
  ],
  [
    { text: { rtfData }, fill: { color, enable: true }, path: { shape: { type: ShapeType.TYPE_STAR } } },
    { shape: { type: 'star', numPoints: 5, fills: [{ color: '#ff0000' }] } },
  ],
  [
    { fill: { enable: true, media: { url: { absoluteString: 'file:///C:/a%20b.png' } } } },
    { shape: { fills: [{ image: { src: 'C:/a b.png' } }] } },
  ],
])('makes a layer of element %#', (element, expected) => {
  expect({ layer: importElement(Graphics_Element.create(element), { width: 9, height: 9 }, 1) }).toMatchObject({
    layer: expected,
  })
})

const textOf = (rtf: string, chords: [string, number?][] = [], enabled = false) => ({
  rtfData: new TextEncoder().encode(rtf),
  attributes: {
    customAttributes: [
      { capitalization: 1, range: { start: 0, end: 2 } },
      ...chords.map(([chord, start]) => ({ chord, ...(start !== undefined && { range: { start, end: start + 1 } }) })),
    ],
  },
  chordPro: { enabled },
})
const grace = '{\\rtf1 Amazing\\\ngrace}'
it.each([
  [
    'in the order of their letters',
    [
      textOf(grace, [
        ['C', 8],
        ['G', 0],
        ['D/F#', 3],
      ]),
    ],
    '[G]Ama[D/F#]zing\n[C]grace',
  ],
  [
    'two at one letter',
    [
      textOf(grace, [
        ['G', 0],
        ['C', 0],
      ]),
    ],
    '[G][C]Amazing\ngrace',
  ],
  [
    'beyond the end and before the start',
    [
      textOf('{\\rtf1 ah}', [
        ['G', 5],
        ['C', 99],
        ['D', -4],
      ]),
    ],
    '[D]ah[G][C]',
  ],
  [
    'over no words',
    [
      textOf('{\\rtf1 }', [
        ['Em', 0],
        ['G', 1],
      ]),
    ],
    '[Em][G]',
  ],
  ['only those with a name and a place', [textOf(grace, [['', 0], ['G']])], undefined],
  ['written among the words', [textOf('{\\rtf1 [G]Amen }', [], true)], '[G]Amen'],
  [
    'behind texts that have none, or can’t be read',
    [textOf(grace), textOf('{\\rtf1', [], true), textOf('', [['A', 0]]), textOf('{\\rtf1 b}', [['B', 0]])],
    '[B]b',
  ],
])('reads the chords of a cue: %s', (_what, texts, expected) => {
  const slideActions = texts.map((text) => ({
    slide: { presentation: { baseSlide: { elements: [{}, { element: { text } }] } } },
  }))
  expect(extractCueChordText(Cue.create({ actions: [{ name: 'Macro' }, ...slideActions] }))).toBe(expected)
})

it('keeps the chords of a song above their words', async () => {
  const verse = {
    textLayers: [
      { text: 'Hymn 7' },
      {
        text: 'Sing [2x]\nlove',
        chords: [
          { chord: 'G', position: 0 },
          { chord: 'Hm7', position: 5 },
          { chord: 'C', position: 12 },
        ],
      },
    ],
  }
  const song = buildProPresenterPresentation({ name: '', slides: [textSlide('Verse 1', '', verse), slides[1]!] })
  const imported = (await ProPresenterImporter.import(song)).slides.map(({ layers }) => layers.map(({ text }) => text!))
  const [title, lyrics] = imported[0]!
  const lines = (lyrics!['songLines'] as SongLine[]).map(lineToChordPro)
  expect([lyrics!.content, lyrics!['sectionName'], lines]).toEqual([
    'Sing [2x]\nlove',
    'Verse 1',
    ['[G]Sing [Hm7][2x]', 'lo[C]ve'],
  ])
  expect([title, imported[1]![0]].map((text) => text!['songLines'])).toEqual([undefined, undefined])
})

it('shows no chords that were typed between the words, and no web page as a picture', async () => {
  const presentation = Presentation.decode(file)
  const [lyrics] = elementsOf(presentation.cues[0]!)
  Object.assign(lyrics!.text!, {
    rtfData: textOf('{\\rtf1 [G]Sing [Chorus]\\\nl[D/F#]ove}').rtfData,
    chordPro: { enabled: true },
  })
  const {
    slides: [slide],
  } = await ProPresenterImporter.import(Presentation.encode(presentation).finish())
  const { content, songLines } = slide!.layers[0]!.text!
  expect([content, (songLines as SongLine[]).map(lineToChordPro)]).toEqual([
    'Sing [Chorus]\nlove',
    ['[G]Sing [Chorus]', 'l[D/F#]ove'],
  ])
  const url = { absoluteString: 'https://example.org/' }
  expect(importMediaFill(MediaElement.create({ url, webContent: {} }))).toBeUndefined()
})

const picture = Uint8Array.of(1)
it.each([
  [
    { 'Songs/Song.pro': file, 'Media/bg.jpg': picture },
    2,
    ['bg.jpg'],
    ['Found .pro file at non-root path: Songs/Song.pro'],
  ],
  [
    { '._Song.pro': picture, 'Song.pro': file, 'bg.jpg': picture },
    2,
    ['bg.jpg'],
    ['Media assets used non-standard paths in the bundle; recovered by filename.'],
  ],
  [{ 'bg.jpg': picture }, 0, [], ['No .pro file found in bundle']],
])('reads bundle %#', async (entries, count, assets, warnings) => {
  const result = await ProPresenterImporter.import(new Blob([zipSync(entries)]))
  expect([result.slides.length, [...result.assets.keys()], result.warnings]).toEqual([count, assets, warnings])
})

it('mends a bundle that overstates its directory, and copies no other', () => {
  const sound = zipSync({ 'Song.pro': file })
  const faulty = sound.slice()
  faulty[faulty.length - 10]! += 98
  expect(repairBundleCentralDirectory(faulty)).toEqual(sound)
  expect(repairBundleCentralDirectory(sound)).toBe(sound)
})

it('finds media in the bundle, then on this computer, and reads nothing there but media', async () => {
  const paths = ['/other/mac/in bundle.png', '/here/a.png', '/here/a.png', '/gone/b.png', '/home/ann/.ssh/id_rsa']
  const withMedia = paths.map((absolutePath) => textSlide('', 'a', { backgroundMedia: { absolutePath } }))
  const imported = await ProPresenterImporter.import(buildProPresenterPresentation({ name: '', slides: withMedia }))
  const resolveAbsolutePath = vi.fn(async (path: string) =>
    path.startsWith('/gone') ? Promise.reject(new Error('gone')) : new Blob(),
  )
  const result = await resolveImportedSlideMedia({
    slides: imported.slides,
    assets: new Map([['in bundle.png', new Blob()]]),
    resolve: (_content, name) => ({ url: `blob:${name}`, assetHash: 'hash' }),
    resolveAbsolutePath,
  })
  const sources = result.updatedSlides.map(({ layers }) => collectAssetPaints(layers[1]!)[0]!.src)
  expect(sources).toEqual(['blob:in bundle.png', 'blob:a.png', 'blob:a.png', paths[3], paths[4]])
  expect(result).toMatchObject({ assetsResolved: 2, unresolvedRefs: paths.slice(3) })
  expect(resolveAbsolutePath.mock.calls.flat()).toEqual(['/here/a.png', '/gone/b.png'])
})

it('finds media whose names a Mac wrote its own way', async () => {
  const bundle = zipSync({ 'Song.pro': file, ['Gr\u00fc\u00dfe.png'.normalize('NFD')]: picture })
  // Without the mark that names are in UTF-8.
  for (const [at, flags] of [
    [[0x50, 0x4b, 3, 4], 7],
    [[0x50, 0x4b, 1, 2], 9],
  ] as const)
    for (let start = 0; start < bundle.length; start++)
      if (at.every((byte, index) => bundle[start + index] === byte)) bundle[start + flags]! &= ~8
  const { assets } = await ProPresenterImporter.import(bundle)
  const withMedia = [textSlide('', 'a', { backgroundMedia: { absolutePath: '/other/mac/Gr\u00fc\u00dfe.png' } })]
  const { slides: shown } = await ProPresenterImporter.import(
    buildProPresenterPresentation({ name: '', slides: withMedia }),
  )
  const { unresolvedRefs } = await resolveImportedSlideMedia({ slides: shown, assets, resolve: () => 'blob:x' })
  expect([assets.size, unresolvedRefs]).toEqual([1, []])
})

it('finds the media of another computer in the media folder of this one, and looks nowhere else', async () => {
  vi.stubGlobal('desktopAPI', { getDocumentsPath: async () => '/home/ann/Documents' })
  const folder = 'ProPresenter/Media/Assets'
  const here = `/home/ann/Documents/${folder}/sub/a b.png`
  const references = [
    `/Users/bob/Documents/${folder}/sub/a b.png`,
    `C:\\Users\\bob\\Documents\\${folder.replaceAll('/', '\\')}\\sub\\a b.png`,
    `/Users/bob/Documents/${folder}/../../../private.png`,
    '/Users/bob/Documents/private.png',
    `/home/ann/Documents/${folder}/gone.png`,
  ]
  const withMedia = references.map((absolutePath) => textSlide('', 'a', { backgroundMedia: { absolutePath } }))
  const imported = await ProPresenterImporter.import(buildProPresenterPresentation({ name: '', slides: withMedia }))
  const resolveAbsolutePath = vi.fn(async (path: string) =>
    path === here ? new Blob() : Promise.reject(new Error('gone')),
  )
  const result = await resolveImportedSlideMedia({
    slides: imported.slides,
    assets: new Map(),
    resolve: (_content, name) => `blob:${name}`,
    resolveAbsolutePath,
  })
  expect(result.unresolvedRefs).toEqual(references.slice(2))
  expect(resolveAbsolutePath.mock.calls.flat()).toEqual([
    references[0],
    here,
    references[1],
    here,
    ...references.slice(2),
  ])
})

it.each([
  ['a presentation', [0x1a, 0x7f, 0x41]],
  ['a bundle', [0x50, 0x4b, 3, 4, 1, 2, 3]],
])('says of %s that is damaged only that it is', async (_what, bytes) =>
  expect(ProPresenterImporter.import(Uint8Array.from(bytes))).rejects.toThrow('It is damaged'),
)
