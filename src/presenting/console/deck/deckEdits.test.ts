import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import {
  fileOnDisk,
  forgetEverything,
  getState,
  openProject,
  projectPath,
  storedFile,
} from '../../../hooks/saving/savingFixture.ts'
import { toastService } from '../../../services/app/toastService.ts'
import type { Arrangement, HeskFile } from '../../../model/records.ts'
import { TroubledBackend } from '../../../services/projectFolder/storage/troubledBackend.ts'
import { createWebProjectApi } from '../../../services/projectFolder/storage/webProjectApi.ts'
import { ovcActivateSlide } from '../air/activation.ts'
import { ovcNextSlide } from '../air/stepping.ts'
import { screens, startConsole } from '../consoleFixture.ts'
import { ovcLoadActivePresentation } from './deck.ts'
import {
  ovcApplyMediaToSlide,
  ovcDeleteSlide,
  ovcDuplicateSlide,
  ovcReorderSlides,
  ovcSetSlideHold,
  ovcUpdateHeskPresentationSettings,
  saveEditedArrangement,
} from './deckEdits.ts'

let disk: TroubledBackend
const pathOf = (name: string) => `${projectPath}/files/${name}.hesk`
const idsOf = ({ slides }: HeskFile) => slides.toSorted((a, b) => a.order - b.order).map(({ id }) => id)
const played = () => getState().ovcCurrentPresentationSlides.map(({ id }) => id)
const load = async (name: string) =>
  ovcLoadActivePresentation(await fileOnDisk(disk, name), { projectId: projectPath, filePath: pathOf(name) })

beforeEach(async () => {
  for (const name of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, name).mockImplementation(() => {})
  disk = new TroubledBackend()
  const slidesOf = (name: string) => ({ [`${name}1`]: 'one', [`${name}2`]: 'two', [`${name}3`]: 'three' })
  await openProject(disk, [storedFile('a', slidesOf('a')), storedFile('b', slidesOf('b'))])
  startConsole()
  const fs = { exists: (at: string) => disk.fileExists(at) }
  vi.stubGlobal('desktopAPI', { ...globalThis.desktopAPI, heskfile: createWebProjectApi(disk).heskfile, fs })
})
afterEach(() => {
  vi.unstubAllGlobals()
  forgetEverything()
  vi.restoreAllMocks()
})

describe.each([
  ['that the editor shows', 'a'],
  ['that only the console has', 'b'],
])('a presentation %s', (_case, name) => {
  const [one, two, three] = [`${name}1`, `${name}2`, `${name}3`]
  beforeEach(async () => {
    await getState().setActiveFile('a')
    await load(name)
  })

  it('is stored as it plays after edits that overtake each other', async () => {
    const [copy] = await Promise.all([
      ovcDuplicateSlide(one),
      ovcReorderSlides(three, one),
      ovcDeleteSlide(two),
      ovcSetSlideHold(three, 4000),
    ])
    const stored = await fileOnDisk(disk, name)
    expect(played()).toEqual([three, one, copy])
    expect(idsOf(stored)).toEqual(played())
    expect(stored.slides.find(({ id }) => id === three)?.displayDurationMs).toBe(4000)
    await ovcSetSlideHold(three, null)
    expect((await fileOnDisk(disk, name)).slides.some((slide) => slide.displayDurationMs)).toBe(false)
  })

  it('keeps a deleted slide on air, and goes on with the one behind it', async () => {
    await ovcActivateSlide(two)
    await ovcDeleteSlide(two)
    expect(screens.get('room')?.state.slideKey).toBe(`${name}:${two}`)
    await ovcNextSlide()
    expect(screens.get('room')?.state.slideKey).toBe(`${name}:${three}`)
  })

  it('takes a second background in the place of the first', async () => {
    await ovcActivateSlide(one)
    for (const src of ['https://pictures.example/sea.png', 'https://pictures.example/sky.png'])
      await ovcApplyMediaToSlide(one, { kind: 'image', src, name: 'Picture' }, 'background')
    for (const holder of [await fileOnDisk(disk, name), screens.get('room')])
      expect(new Set(JSON.stringify(holder).match(/\w+\.png/g))).toEqual(new Set(['sky.png']))
  })
})

it('adds an arrangement to those that the editor has made since its last save', async () => {
  await getState().setActiveFile('a')
  await load('a')
  const arrangement = (name: string) => ({ name, slideOrder: ['a1'] }) as unknown as Arrangement & { name: string }
  getState().setFileArrangements('a', [{ ...arrangement('Short'), id: 's' }])
  expect(await saveEditedArrangement(arrangement('Long'), null)).toBe(true)
  await getState().flushAutoSaveNow()
  for (const file of [await fileOnDisk(disk, 'a'), getState().ovcActivePresentationFile])
    expect(file?.arrangements?.map(({ name }) => name)).toEqual(['Short', 'Long'])
})

it('shows a change that could not be stored, and says so', async () => {
  await load('b')
  const told = vi.spyOn(toastService, 'error')
  vi.spyOn(disk, 'writeJSON').mockRejectedValue(new Error('The disk is full'))
  vi.spyOn(disk, 'writeFile').mockRejectedValue(new Error('The disk is full'))
  expect(await ovcDeleteSlide('b1')).toBe(false)
  expect(played()).toEqual(['b2', 'b3'])
  expect(idsOf(await fileOnDisk(disk, 'b'))).toEqual(['b1', 'b2', 'b3'])
  expect(told).toHaveBeenCalledWith(expect.stringContaining('could not be saved'))
})

it('keeps the other settings of a file that the editor is just reading', async () => {
  const settings = { mode: 'loop', autoAdvance: { enabled: true, intervalMs: 3000 } }
  await disk.writeJSON(pathOf('b'), storedFile('b', { b1: 'one' }, { presentationSettings: settings as never }))
  await load('b')
  const opened = getState().setActiveFile('b')
  expect(getState().activeFileId).toBe('b')
  await Promise.all([opened, ovcUpdateHeskPresentationSettings({ loopAtEnd: true })])
  await getState().flushAutoSaveNow()
  expect(await fileOnDisk(disk, 'b')).toMatchObject({ presentationSettings: { ...settings, loopAtEnd: true } })
  expect(getState().files.find(({ id }) => id === 'b')).toMatchObject({ presentationSettings: { loopAtEnd: true } })
})
