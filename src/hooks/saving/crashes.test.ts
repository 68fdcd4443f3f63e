import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { HeskFile } from '../../model/records.ts'
import { switchLiveCollab } from '../collabDocument/liveCollabSwitch.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { describeUnsaved } from './leaveProject.ts'
import { isFileContentConfirmed } from './loadedFiles.ts'
import { createRandom, finish, MortalDisk, startVirtualTime, stopVirtualTime, type Random } from './mortalDisk.ts'
import {
  canvas,
  forgetEverything,
  getState,
  openProject,
  projectPath,
  storedFile,
  type,
  wordsOf,
} from './savingFixture.ts'

/** Everything that a file's words have been, and from where on the user was told that they are saved. */
interface Past {
  states: string[]
  saved: number
}
const past = new Map<string, Past>()
const deleted = new Set<string>()
/** Listed, and on no disk: a list that could not be written lags behind two renames. */
const missing = new Set<string>()

function wordsInEditor(fileId: string): string {
  const { slides, activeSlideId, layers } = getState()
  const words = slides
    .filter((slide) => slide.fileId === fileId)
    .toSorted((a, b) => a.order - b.order)
    .map((slide) => [
      slide.id,
      (slide.id === activeSlideId ? layers : Object.values(slide.variants)[0]!.layers)
        .map((layer) => layer.text?.content as string)
        .join('|'),
    ])
  return JSON.stringify(words)
}
const wordsInFile = (file: HeskFile) => JSON.stringify(Object.entries(wordsOf(file)))

function remember(): void {
  for (const { id } of getState().files) {
    if (!isFileContentConfirmed(id)) continue
    const words = wordsInEditor(id)
    const known = past.get(id) ?? { states: [], saved: -1 }
    if (known.states.at(-1) !== words) known.states.push(words)
    if (!getState().isDirty) known.saved = known.states.length - 1
    past.set(id, known)
  }
}

const isProjectFile = (path: string) => /\/files\/[^.][^/]*\.hesk$/.test(path)

/** Slide ids tell the files apart. A move that was cut short leaves two whole copies, one of them new enough. */
async function checkDisk(disk: MortalDisk, place: string): Promise<void> {
  const found = new Set<string>()
  for (const path of disk.getAllPaths().filter(isProjectFile)) {
    const file = await disk.json<HeskFile>(path)
    const words = wordsInFile(file)
    const owners = [...past].filter(([, { states }]) => states.includes(words))
    // A copy can be made from the disk, and be deleted before it is there.
    if (!owners.length && deleted.has(file.id)) continue
    expect(owners.length, `${place}: ${path} holds what it never was: ${words}`).toBeGreaterThan(0)
    for (const [id, { states, saved }] of owners) if (states.lastIndexOf(words) >= saved) found.add(id)
  }
  for (const [id, { saved, states }] of past)
    if (saved >= 0 && !deleted.has(id)) expect(found.has(id), `${place}: ${id} lost ${states[saved]}`).toBe(true)
}
async function readPast(disk: MortalDisk): Promise<void> {
  past.clear()
  deleted.clear()
  missing.clear()
  for (const { id, filename } of getState().files) {
    const file = await disk.json<HeskFile | null>(`${projectPath}/files/${filename}`)
    if (file) past.set(id, { states: [wordsInFile(file)], saved: 0 })
    else missing.add(id)
  }
}

let count = 0
const ownSlides = () => getState().slides.filter((slide) => slide.fileId === getState().activeFileId)
const randomFile = (random: Random) => {
  const { files } = getState()
  return random.pick(files.filter(({ id }) => !missing.has(id)).concat(files.slice(0, 1))).id
}
const names = ['Song', 'song', 'Psalm', 'New']
const typeWords = () => {
  if (getState().layers.length) type(`words ${++count}`)
}
/** What is answered is waited for; everything else goes on while the next thing is done. */
const actions: Record<string, (random: Random, disk: MortalDisk) => unknown> = {
  type: typeWords,
  typeMore: typeWords,
  openSlide: (random) => {
    if (ownSlides().length) void getState().setActiveSlide(random.pick(ownSlides()).id)
  },
  openFile: (random) => getState().setActiveFile(randomFile(random)),
  clickFile: (random) => {
    void getState().setActiveFile(randomFile(random))
  },
  duplicateSlide: () => {
    const { activeFileId, activeSlideId } = getState()
    if (activeSlideId && isFileContentConfirmed(activeFileId!)) getState().duplicateSlide(activeSlideId)
  },
  deleteSlide: () => {
    const { activeSlideId } = getState()
    if (activeSlideId && ownSlides().length > 1) getState().deleteSlide(activeSlideId)
  },
  undo: () => {
    getState().undo()
  },
  addFile: (random) => {
    if (getState().files.length < 6) getState().addFile(random.pick(names), 'presentation', canvas)
  },
  renameFile: (random) => {
    const [id, name] = [randomFile(random), random.pick(names)]
    // What is on no disk can't be saved under another name, and the user is rightly told so.
    if (!missing.has(id)) getState().renameFile(id, name)
  },
  duplicateFile: (random) => {
    const source = randomFile(random)
    if (getState().files.length < 6 && isFileContentConfirmed(source)) getState().duplicateFile(source)
  },
  deleteFile: (random) => {
    if (getState().files.length < 3) return
    const id = randomFile(random)
    getState().deleteFile(id)
    deleted.add(id)
  },
  waitShortly: (random) => vi.advanceTimersByTimeAsync(random.below(200)),
  wait: (random) => vi.advanceTimersByTimeAsync(random.pick([1000, 3000, 8000])),
  save: () => getState().flushAutoSaveNow(),
  saveMeanwhile: () => {
    void getState().flushAutoSaveNow()
  },
  unplugDisk: (_random, disk) => {
    disk.isAway = !disk.isAway
  },
  setClockBack: () => {
    vi.setSystemTime(Date.now() - 3_600_000)
  },
  breakDisk: (random, disk) => {
    const isSound = !disk.failingWrites.length && !disk.unreadable.length
    disk.failingWrites = isSound ? [random.pick([/\.tmp-/, /project\.hesk/, /\/files\/[^.]/])] : []
    disk.unreadable = isSound && random.below(2) ? [/\/files\/[^.][^/]*$/] : []
  },
}

beforeEach(() => {
  for (const name of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, name).mockImplementation(() => {})
})
afterEach(() => {
  forgetEverything()
  switchLiveCollab(true)
  stopVirtualTime()
})

/** For a long search: `HESK_CRASH_SEEDS=1-500`, each with so many rounds. */
const seeds = process.env.HESK_CRASH_SEEDS?.split('-').map(Number)
const cases: [boolean, number][] = seeds
  ? Array.from({ length: seeds[1]! - seeds[0]! + 1 }, (_, index) => [(seeds[0]! + index) % 2 === 0, seeds[0]! + index])
  : [
      [true, 1],
      [true, 2],
      [false, 3],
      [false, 4],
    ]
const rounds = Number(process.env.HESK_CRASH_ROUNDS ?? 100)

async function playRound(random: Random, disk: MortalDisk): Promise<string> {
  const trail: string[] = []
  // The last session deleted all and was killed before its new files were there.
  if (!getState().files.length) getState().addFile('New', 'presentation', canvas)
  await finish(getState().setActiveFile(randomFile(random)))
  disk.writesLeft = random.pick([Infinity, random.below(40)])
  for (let step = random.below(25); step > 0 && !disk.isDead; step--) {
    const action = random.pick(Object.keys(actions))
    trail.push(action)
    await finish(actions[action]!(random, disk))
  }
  return trail.join(' ')
}
/** As closing the project does: with a sound disk nothing may be left to ask about. */
async function close(disk: MortalDisk, place: string): Promise<void> {
  Object.assign(disk, { failingWrites: [], unreadable: [], isAway: false, writesLeft: Infinity })
  await finish(getState().flushAutoSaveNow())
  await finish(getState().flushAutoSaveNow())
  expect(describeUnsaved(), place).toBeNull()
  for (const known of past.values()) known.saved = known.states.length - 1
}
/** Nothing that the dead session has under way may reach the next one. */
async function kill(disk: MortalDisk): Promise<MortalDisk> {
  const next = await disk.survivor()
  await vi.advanceTimersByTimeAsync(20_000)
  forgetEverything()
  await vi.advanceTimersByTimeAsync(20_000)
  return next
}

it.each(cases)(
  'never loses a word that was reported as saved (live collaboration %s, seed %i)',
  async (isLive, seed) => {
    switchLiveCollab(isLive)
    const random = createRandom(seed)
    startVirtualTime(random)
    let disk = new MortalDisk(random)
    await finish(openProject(disk, [storedFile('a', { a1: 'one', a2: 'two' }), storedFile('b', { b1: 'three' })]))
    for (let round = 0; round < rounds; round++) {
      await readPast(disk)
      disk.slownessMs = random.pick([0, 0, 20, 300])
      // What a person sees is what the store holds once a change is through.
      const stopWatching = useEditorStore.subscribe(() => queueMicrotask(remember))
      const place = `round ${round}, ${disk.slownessMs} ms, ${await playRound(random, disk)}`
      const isClosed = !disk.isDead && random.below(3) === 0
      if (isClosed) await close(disk, place)
      stopWatching()
      // What a closed project has begun, such as reading a file, goes on while it is opened again.
      if (isClosed) forgetEverything()
      else disk = await kill(disk)
      await checkDisk(disk, place)
      await finish(openProject(disk))
    }
  },
)
