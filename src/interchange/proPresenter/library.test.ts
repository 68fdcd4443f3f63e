import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { zipSync } from 'fflate'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startInTestFolder } from '../../../host/files/testFolders.ts'
import { registerFsHandlers } from '../../../host/ipc/fsHandlers.ts'
import { registerProPresenterHandlers } from '../../../host/ipc/proPresenterHandlers.ts'
import { startTestService } from '../../../host/net/testService.ts'
import { slidesOfFile } from '../../hooks/saving/fileContent.ts'
import { inSlideOrder } from '../../hooks/saving/openFileView.ts'
import { saveState } from '../../hooks/saving/saveState.ts'
import { parseInlineChords } from '../../content/pour/lyricRows.ts'
import { resolveArrangementSlides } from '../../content/songs/arrangements.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { createShapeLayer } from '../../layers/factories.ts'
import { matchingEntries } from '../../services/proPresenter/libraryEntries.ts'
import {
  createLinkedProFile,
  deleteLinkedProFile,
  findProPresenterFileByUuid,
  listLibraryFiles,
  resolveArrangementStartIndex,
} from '../../services/proPresenter/libraryFiles.ts'
import { elementsOf, played, textSlide } from '../../services/proPresenter/presentationFixture.ts'
import { extractCueChordText } from '../../services/proPresenter/reading/chordText.ts'
import { slideActionOf } from '../../services/proPresenter/reading/cueOrder.ts'
import { ProPresenterImporter } from '../../services/proPresenter/reading/ProPresenterImporter.ts'
import { Action } from '../../services/proPresenter/schema/actions.ts'
import { MediaElement } from '../../services/proPresenter/schema/media.ts'
import { Presentation } from '../../services/proPresenter/schema/presentation.ts'
import { ElementFill } from '../../services/proPresenter/schema/slides.ts'
import { buildProPresenterPresentation } from '../../services/proPresenter/writing/buildPresentation.ts'
import { decodeProPresenterPresentation } from './consoleDeck.ts'
import { openProPresenterFileForEditing } from './openForEditing.ts'
import { overwriteInLibrary, saveToProPresenterLibrary } from './saveToLibrary.ts'

vi.mock('../../exports/proPresenter/index.ts', async () => {
  const { namingPainter } = await import('../../services/proPresenter/presentationFixture.ts')
  return { createDesignPainter: () => namingPainter }
})
vi.mock('../../services/projectFolder/library/slideGroups.ts', () => ({
  loadSlideGroups: async () => ({ groups: ['Verse', 'Chorus'].map((name) => ({ id: name, name })) }),
}))

const { getState } = useEditorStore
let folders: ReturnType<typeof startInTestFolder>
const inLibrary = (name = '') => folders.at('home/Documents/ProPresenter/Libraries/Songs', name)
const encode = (presentation: Presentation) => Presentation.encode(presentation).finish()
const read = (name = 'Grace.pro') => Presentation.decode(readFileSync(inLibrary(name)))
const macro = Action.create({ name: 'Lights', macro: { unknownFields: [Uint8Array.of(8, 7)] } })

/** Holds what the editor doesn't show: a macro, chords, a bridge outside the arrangement, a second arrangement. */
function song(): Presentation {
  const verse = {
    textLayers: [
      {
        text: 'Amazng grace',
        chords: [
          { chord: 'G', position: 0 },
          { chord: 'C', position: 7 },
        ],
      },
    ],
    backgroundMedia: { absolutePath: '/gone/loop.mov' },
  }
  const slides = [textSlide('Verse', '', verse), textSlide('Chorus', 'sing'), textSlide('Bridge', 'over')]
  const made = Presentation.decode(
    buildProPresenterPresentation({
      name: 'Grace',
      uuid: 'U1',
      slides,
      arrangement: ['Chorus', 'Verse', 'Chorus'],
      ccli: { ccliNumber: '22025' },
    }),
  )
  made.cues[0]!.actions.push(macro)
  made.arrangements.push({
    uuid: { string: 'A2' },
    name: 'Short',
    groupIdentifiers: [2, 1].map((at) => made.cueGroups[at]!.group!.uuid!),
  })
  return { ...made, unknownFields: [Uint8Array.of(0xf8, 7, 1)] }
}

beforeEach(() => {
  folders = startInTestFolder()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  registerFsHandlers(folders)
  registerProPresenterHandlers(folders)
  const { proPresenter, fs } = folders.page
  vi.stubGlobal('desktopAPI', { proPresenter, fs, getDocumentsPath: async () => folders.at('home/Documents') })
  useEditorStore.setState(useEditorStore.getInitialState())
  mkdirSync(inLibrary(), { recursive: true })
  writeFileSync(inLibrary('Grace.pro'), encode(song()))
})
afterEach(async () => {
  vi.unstubAllGlobals()
  await folders.end()
})

async function open(name = 'Grace.pro') {
  expect(await openProPresenterFileForEditing({ path: inLibrary(name) })).toBe(true)
  return () => saveToProPresenterLibrary('design', '', { path: inLibrary(name) })
}
const slideAt = (at: number) => inSlideOrder(slidesOfFile(getState(), getState().activeFileId!))[at]!.id
async function retype(at: number, content: string) {
  await getState().setActiveSlide(slideAt(at))
  const { id, text } = getState().layers.find((layer) => layer.text)!
  getState().updateLayer(id, { text: { ...text!, content } })
}

it('saves a mended word and loses nothing else of the file', async () => {
  const before = read()
  const save = await open()
  await retype(1, 'Amazing grace')
  expect(await save()).toEqual({ success: true, message: 'Saved to ProPresenter library as "Grace.pro".' })
  expect(saveState.isDirty(getState().activeFileId!)).toBe(false)

  const after = read()
  expect(played(after)).toEqual(['Chorus:sing', 'Verse:Amazing grace', 'Chorus:sing'])
  expect({ ...after, cues: [] }).toEqual({ ...before, cues: [] })
  const verse = after.cues.find(({ uuid }) => uuid!.string === before.cues[0]!.uuid!.string)!
  expect([verse.actions[0], verse.actions[2]]).toEqual([before.cues[0]!.actions[0], macro])
  expect(
    elementsOf(verse)[0]!.text!.attributes!.customAttributes.map(({ chord, range }) => chord! + range!.start),
  ).toEqual(['G0', 'C8'])
  expect(after.cues.filter((cue) => cue !== verse)).toEqual(before.cues.slice(1))
})

it('leaves the file alone while nothing has changed', async () => {
  const save = await open()
  const { ino } = statSync(inLibrary('Grace.pro'))
  for (const at of [2, 1, 0]) await getState().setActiveSlide(slideAt(at))
  expect((await save()).message).toBe('"Grace.pro" has no changes to save.')
  expect(statSync(inLibrary('Grace.pro')).ino).toBe(ino)
})

/** As the song's sheet writes it: words and song lines together. */
async function rechord(at: number, written: string) {
  await getState().setActiveSlide(slideAt(at))
  const { id, text } = getState().layers.find((layer) => layer.text)!
  const lines = parseInlineChords(written)
  const words = { content: lines?.text ?? written, songLines: lines?.songLines ?? [{ id: 'l', lyrics: written }] }
  getState().updateLayer(id, { text: { ...text!, ...words } })
}
const verseOf = ({ cues }: Presentation) => cues.find(({ actions }) => actions.some(({ name }) => name === macro.name))!
/** Saving lists the cues in play order. */
const byId = ({ cues }: Presentation) => new Map(cues.map((cue) => [cue.uuid!.string, cue]))
function withoutChords(presentation: Presentation) {
  const copy = structuredClone(presentation)
  elementsOf(verseOf(copy))[0]!.text!.attributes!.customAttributes = []
  return { ...copy, cues: byId(copy) }
}

it.each([
  ['moved', '[G]Amazng gr[C]ace'],
  ['added', '[G]Ama[D/F#]zng [C]grace[Em]'],
  ['removed', 'Amazng [C]grace'],
  ['all removed', 'Amazng grace'],
  ['transposed', '[A]Amazng [D]grace'],
])('saves chords that were %s, and nothing else', async (_what, written) => {
  const before = read()
  const save = await open()
  await rechord(1, written)
  expect((await save()).message).toBe('Saved to ProPresenter library as "Grace.pro".')
  const after = read()
  expect(extractCueChordText(verseOf(after))).toBe(written.includes('[') ? written : undefined)
  expect(withoutChords(after)).toEqual(withoutChords(before))
  expect((await save()).message).toBe('"Grace.pro" has no changes to save.')
  await rechord(1, '[G]Amazng [C]grace')
  await save()
  expect(byId(read())).toEqual(byId(before))
})

it.each([
  ['in the sheet', () => rechord(1, '[A]Amazing [D]grace, [E]grace'), '[A]Amazing [D]grace, [E]grace'],
  [
    'on the canvas, after a chord',
    async () => {
      await rechord(1, '[A]Amazng [D]grace')
      await retype(1, 'Amazing grace')
    },
    '[A]Amazing [D]grace',
  ],
  ['by a word said again', () => retype(1, 'Amazng grace grace'), '[G]Amazng [C]grace grace'],
])('saves chords with words that were changed %s', async (_where, edit, expected) => {
  const save = await open()
  await edit()
  await save()
  expect(extractCueChordText(verseOf(read()))).toBe(expected)
})

it('saves chords that were typed between the words without showing them there', async () => {
  const typed = song()
  const text = elementsOf(typed.cues[0]!)[0]!.text!
  text.attributes!.customAttributes = []
  text.rtfData = new TextEncoder().encode('{\\rtf1 [G]Amazng [C]grace}')
  text.chordPro = { enabled: true }
  writeFileSync(inLibrary('Grace.pro'), encode(typed))
  const save = await open()
  expect((await save()).message).toBe('"Grace.pro" has no changes to save.')
  await rechord(1, '[A]Amazng [D]grace')
  await save()
  expect(played(read())[1]).toBe('Verse:Amazng grace')
  expect(extractCueChordText(verseOf(read()))).toBe('[A]Amazng [D]grace')
})

it.each(['[G] [D]', '[G][D]'])('keeps typed chords without words (%s) when the pictures change', async (chords) => {
  const typed = song()
  const text = elementsOf(typed.cues[0]!)[0]!.text!
  text.attributes!.customAttributes = []
  text.rtfData = new TextEncoder().encode(`{\\rtf1 ${chords}}`)
  text.chordPro = { enabled: true }
  writeFileSync(inLibrary('Grace.pro'), encode(typed))
  const save = await open()
  await getState().setActiveSlide(slideAt(1))
  const { id } = getState().layers.find((layer) => layer.text)!
  getState().addLayer(createShapeLayer(0, 0, 'rect'))
  await save()
  expect(extractCueChordText(verseOf(read()))).toBe(chords)
  getState().deleteLayer(id)
  getState().addLayer(createShapeLayer(0, 0, 'circle'))
  await save()
  expect(extractCueChordText(verseOf(read()))).toBeUndefined()
})

it('keeps a web page when the pictures change, but no words that were cleared from a picture', async () => {
  const made = song()
  const { elements } = slideActionOf(made.cues[0]!)!.slide!.presentation!.baseSlide!
  const [words] = elements
  const filledWith = (name: string, media: object) => {
    const fill = ElementFill.create({ enable: true, media: MediaElement.create(media) })
    return { ...words!.element!, uuid: { string: name }, name, fill }
  }
  const web = filledWith('Web', { url: { absoluteString: 'https://church.test/' }, webContent: {} })
  const path = { closed: true, points: [], shape: { type: 1 } }
  elements.splice(
    0,
    1,
    { ...words!, element: { ...web, text: undefined, path } as never },
    { ...words!, element: filledWith('Sign', { url: { absoluteString: 'file:///gone/sign.png' }, image: {} }) },
  )
  writeFileSync(inLibrary('Grace.pro'), encode(made))
  const save = await open()
  await retype(1, '')
  getState().addLayer(createShapeLayer(0, 0, 'rect'))
  await save()
  expect(elementsOf(verseOf(read())).map(({ name, fill }) => [name, Boolean(fill?.media?.webContent)])).toEqual([
    ['Web', true],
  ])
})

/** Behind the words of the verse a text without any, and a web page. */
function withUnseenElements(): Presentation {
  const made = song()
  const { elements } = slideActionOf(made.cues[0]!)!.slide!.presentation!.baseSlide!
  const [words] = elements
  const media = MediaElement.create({ url: { absoluteString: 'https://church.test/' }, webContent: {} })
  const own = (name: string) => ({ ...words!.element!, uuid: { string: name }, name })
  const rtfData = new TextEncoder().encode('{\\rtf1 }')
  const web = { ...own('Web'), fill: ElementFill.create({ enable: true, media }), text: undefined }
  elements.push(
    { ...words!, element: { ...own('Empty'), text: { ...words!.element!.text!, rtfData } } },
    { ...words!, element: web as never },
  )
  return Presentation.decode(encode(made))
}

type Element = ReturnType<typeof elementsOf>[number]
const movedTo = (x: number, y: number) => (element: Element) => ({
  ...element,
  bounds: { ...element.bounds!, origin: { x, y } },
})
it.each<[string, string, (id: string) => void, (element: Element) => Element[]]>([
  ['a deleted text without words', 'Empty', (id) => getState().deleteLayer(id), () => []],
  [
    'a moved text without words',
    'Empty',
    (id) => getState().updateLayer(id, { x: 70, y: 80 }),
    (element) => [movedTo(70, 80)(element)],
  ],
  [
    'a moved web page',
    'Web',
    (id) => getState().updateLayer(id, { x: 70, y: 80 }),
    (element) => [movedTo(70, 80)(element)],
  ],
  ['a deleted web page', 'Web', (id) => getState().deleteLayer(id), () => []],
])('saves %s, and nothing else', async (_what, name, edit, expected) => {
  const before = withUnseenElements()
  writeFileSync(inLibrary('Grace.pro'), encode(before))
  const save = await open()
  await getState().setActiveSlide(slideAt(1))
  expect((await save()).message).toBe('"Grace.pro" has no changes to save.')
  expect(readFileSync(inLibrary('Grace.pro')).equals(encode(before))).toBe(true)
  edit(getState().layers.find((layer) => layer.name === name)!.id)
  expect((await save()).message).toBe('Saved to ProPresenter library as "Grace.pro".')
  const elements = elementsOf(verseOf(read()))
  expect(elements).toEqual(
    elementsOf(verseOf(before)).flatMap((element) => (element.name === name ? expected(element) : [element])),
  )
  expect(verseOf(read()).actions.length).toBe(verseOf(before).actions.length)
})

it('saves words that were typed into a text without any as that text', async () => {
  const before = withUnseenElements()
  writeFileSync(inLibrary('Grace.pro'), encode(before))
  const save = await open()
  await getState().setActiveSlide(slideAt(1))
  const { id, text } = getState().layers.find(({ name }) => name === 'Empty')!
  getState().updateLayer(id, { text: { ...text!, content: 'Hello' } })
  await save()
  const [words, empty, web] = elementsOf(verseOf(before))
  const elements = elementsOf(verseOf(read()))
  expect(elements.map(({ uuid }) => uuid)).toEqual([words, empty, web].map((element) => element!.uuid))
  expect([elements[0], elements[2]]).toEqual([words, web])
  expect(played(read())[1]).toBe('Verse:Amazng grace+Hello')
})

async function copyAndPaste(slideId: string) {
  let text = ''
  vi.stubGlobal('navigator', {
    clipboard: { writeText: async (next: string) => void (text = next), readText: async () => text },
  })
  await getState().setActiveSlide(slideId)
  await getState().copySlideToClipboard()
  await getState().pasteSlideFromClipboard()
}
it.each<[string, (slideId: string) => unknown, string]>([
  ['copied', (id) => getState().duplicateSlide(id), 'Verse Copy'],
  ['pasted', copyAndPaste, 'Verse (Pasted)'],
])('keeps what it doesn’t show on a %s slide too, also when its words are changed', async (_how, copySlide, name) => {
  const before = withUnseenElements()
  writeFileSync(inLibrary('Grace.pro'), encode(before))
  const save = await open()
  await copySlide(slideAt(1))
  await retype(3, 'Praise God')
  await save()
  const after = read()
  expect(played(after)).toEqual(['Chorus:sing', 'Verse:Amazng grace+', 'Chorus:sing', `${name}:Praise God+`])
  const [verse, copy] = after.cues.filter((cue) => elementsOf(cue).length > 1)
  expect(elementsOf(copy!).slice(1)).toEqual(elementsOf(verseOf(before)).slice(1))
  expect(copy!.actions).toContainEqual(macro)
  expect(copy!.uuid).not.toEqual(verse!.uuid)
  expect(verse).toEqual(verseOf(before))
  expect((await save()).message).toBe('"Grace.pro" has no changes to save.')
})

it('keeps the chords that it doesn’t show, on a copied slide too', async () => {
  const chords = [{ chord: 'G', position: 5 }]
  const textLayers = ['Sing love', 'Lord hear'].map((text) => ({ text, chords }))
  writeFileSync(
    inLibrary('Two.pro'),
    buildProPresenterPresentation({ name: 'Two', slides: [textSlide('Verse', '', { textLayers })] }),
  )
  const save = await open('Two.pro')
  getState().duplicateSlide(slideAt(0))
  await getState().setActiveSlide(slideAt(0))
  const { id, text } = getState().layers.find((layer) => layer.text?.content === 'Lord hear')!
  getState().updateLayer(id, { text: { ...text!, content: 'Lord, hear' } })
  await save()
  const placed = read('Two.pro').cues.map((cue) =>
    elementsOf(cue).map(({ text: words }) =>
      words!.attributes!.customAttributes.map(({ chord, range }) => chord! + range!.start),
    ),
  )
  expect(placed).toEqual([
    [['G5'], ['G6']],
    [['G5'], ['G5']],
  ])
})

it.each<[string, () => unknown, string[]]>([
  ['one of two choruses is changed', () => retype(2, 'shout'), ['Chorus:sing', 'Verse:Amazng grace', 'Chorus:shout']],
  ['a slide is deleted', () => getState().deleteSlide(slideAt(0)), ['Verse:Amazng grace', 'Chorus:sing']],
  [
    'a slide is copied',
    () => getState().duplicateSlide(slideAt(1)),
    ['Chorus:sing', 'Verse:Amazng grace', 'Chorus:sing', 'Verse Copy:Amazng grace'],
  ],
  [
    'a section is counted anew',
    () => {
      getState().duplicateSlide(slideAt(1))
      for (const at of [1, 2]) getState().updateSlide(slideAt(at + 1), { name: `Chorus (${at}/2)` })
    },
    ['Chorus:sing', 'Verse:Amazng grace', 'Chorus:sing', 'Chorus:Amazng grace'],
  ],
  [
    'a slide is renamed',
    () => getState().updateSlide(slideAt(1), { name: 'Tag' }),
    ['Chorus:sing', 'Tag:Amazng grace', 'Chorus:sing'],
  ],
])('plays what the editor shows after %s, and the other arrangement as before', async (_what, edit, expected) => {
  const save = await open()
  await edit()
  await save()
  expect(played(read())).toEqual(expected)
  expect(played(read(), 'Short')).toEqual(['Bridge:over', 'Chorus:sing'])
})

it('goes on in one copy when the slides were changed in ProPresenter meanwhile, but not when it only showed them', async () => {
  const save = await open()
  writeFileSync(inLibrary('Grace.pro'), encode({ ...read(), lastDateUsed: { seconds: 5, nanos: 0 } }))
  await retype(1, 'first')
  await save()
  expect([read().lastDateUsed!.seconds, played(read())[1]]).toEqual([5, 'Verse:first'])

  const theirs = read()
  theirs.cueGroups[0]!.group!.name = 'Theirs'
  writeFileSync(inLibrary('Grace.pro'), encode(theirs))
  await retype(1, 'second')
  expect((await save()).message).toMatch(/changed in ProPresenter meanwhile. Saved as "Grace_\d{4}-/)
  expect((await save()).message).toMatch(/^"Grace_.* has no changes to save/)
  await retype(1, 'third')
  await save()
  const copies = readdirSync(inLibrary()).filter((name) => name.startsWith('Grace_'))
  const copy = read(copies[0])
  expect(read()).toEqual(theirs)
  expect([copies.length, played(copy)[1], copy.uuid!.string === 'U1']).toEqual([1, 'Verse:third', false])
})

it('keeps a bundle a bundle, with its media and the new picture', async () => {
  writeFileSync(
    inLibrary('Grace.probundle'),
    zipSync({ 'Grace.pro': encode(song()), 'Media/loop.mov': Uint8Array.of(1) }),
  )
  const save = await open('Grace.probundle')
  getState().addLayer(createShapeLayer(0, 0, 'rect'))
  await save()
  const { assets, slides } = await ProPresenterImporter.import(readFileSync(inLibrary('Grace.probundle')))
  expect([...assets.keys()].toSorted()).toEqual([expect.stringMatching(/^Grace_Chorus_\w+\.png$/), 'loop.mov'])
  expect(slides.map(({ layers }) => layers.length)).toEqual([2, 2, 1])
})

it('asks before it replaces a presentation, which then keeps its identifier', async () => {
  await open()
  const before = read()
  const { success, conflict } = await saveToProPresenterLibrary('active-deck', '  ')
  expect([success, conflict?.filename, read()]).toEqual([false, 'Grace.pro', before])
  await overwriteInLibrary(conflict!)
  expect([read().uuid!.string, read().cues.length, read().arrangements]).toEqual(['U1', 3, []])

  expect((await saveToProPresenterLibrary('song', '../Hymn')).success).toBe(true)
  expect(played(read('Hymn.pro'))).toEqual(['Chorus:sing', 'Verse:Amazng grace', 'Chorus:sing', 'Blank:'])
  await retype(2, 'shout')
  await saveToProPresenterLibrary('song', 'Other')
  expect(played(read('Other.pro'))).toEqual(['Chorus:sing', 'Verse:Amazng grace', 'Chorus (2):shout', 'Blank:'])
})

it('finds a presentation that came after the last search, and gives the console its order', async () => {
  writeFileSync(inLibrary('Broken.pro'), Uint8Array.of(0x1a, 9))
  expect(await findProPresenterFileByUuid('U2')).toBeNull()
  writeFileSync(inLibrary('Late.PRO'), encode({ ...song(), uuid: { string: 'U2' } }))
  const order = async (wanted?: string) => {
    const { file, arrangement } = (await decodeProPresenterPresentation('U2', '', wanted))!
    return file.arrangements!.find(({ name }) => name === arrangement)!.slideIds
  }
  expect(await order()).toEqual(['pp:U2:1', 'pp:U2:0', 'pp:U2:1'])
  expect(await order(' Short ')).toEqual(['pp:U2:2', 'pp:U2:1'])
})

it.each(['Short', ''])('plays either of two arrangements that are both called "%s"', async (name) => {
  const made = song()
  const [long, short] = made.arrangements.map((one) => ({ ...one, name }))
  const orders = { long: ['pp:U1:1', 'pp:U1:0', 'pp:U1:1'], short: ['pp:U1:2', 'pp:U1:1'] }
  const arrangements = [long!, short!]
  for (const [selected, plays, other] of [
    [long!, orders.long, orders.short],
    [short!, orders.short, orders.long],
  ] as const) {
    writeFileSync(inLibrary('Grace.pro'), encode({ ...made, arrangements, selectedArrangement: selected.uuid! }))
    const playedAs = async (wanted?: string) => {
      const { file, arrangement } = (await decodeProPresenterPresentation('U1', '', wanted))!
      return resolveArrangementSlides(file.slides, file.arrangements, arrangement).map(({ id }) => id)
    }
    expect(await playedAs()).toEqual(plays)
    const names = (await decodeProPresenterPresentation('U1'))!.file.arrangements!.map((one) => one.name)
    expect(await playedAs(names[arrangements.indexOf(selected)])).toEqual(plays)
    expect(await playedAs(names[1 - arrangements.indexOf(selected)])).toEqual(other)
  }
})

it('lists the songs as a person would look for them', async () => {
  for (const name of ['Hymn 10', 'Hymn 9', 'abide', 'Zu\u0308ge']) writeFileSync(inLibrary(`${name}.pro`), '')
  const listed = await listLibraryFiles()
  expect(listed.map(({ name }) => name)).toEqual(['abide', 'Grace', 'Hymn 9', 'Hymn 10', 'Z\u00fcge'])
  expect(matchingEntries(listed, ' z\u00fc ')).toHaveLength(1)
})

it('links a copy for the announcements layer without replacing any file', async () => {
  const first = (await createLinkedProFile(inLibrary('Grace.pro')))!
  const second = (await createLinkedProFile(first.path))!
  expect([first.name, second.name, readdirSync(inLibrary()).length]).toEqual(['Grace (Linked)', 'Grace (Linked)', 3])
  expect([await deleteLinkedProFile(second.path), readdirSync(inLibrary()).length]).toEqual([true, 2])
  expect(read('Grace (Linked).pro')).toEqual({
    ...read(),
    uuid: { string: first.uuid },
    name: first.name,
    contentDestination: 1,
  })
})

it.each([
  [['Verse', 'Chorus', 'Bridge'], 'Short', 4],
  [['Verse', 'Chorus', 'Bridge'], null, 2],
  [['Verse', 'Chorus', 'Chorus'], null, 0],
])('starts %j in arrangement %s at slide %i', async (names, arrangement, index) => {
  const presentation = {
    groups: names.map((name) => ({ name, slides: [1, 2] })),
    presentation_path: inLibrary('Grace.pro'),
  }
  const realFetch = fetch
  const service = await startTestService((_request, response) => response.end(JSON.stringify({ presentation })))
  vi.stubGlobal('fetch', (address: string | URL, init: RequestInit) =>
    (typeof address === 'string' ? service.fetch : realFetch)(address as string, init),
  )
  expect(await resolveArrangementStartIndex('stage', 1025, 'U1', arrangement)).toBe(index)
})
