import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { HeskFile } from '../../services/projectFolder/model/records.ts'
import { TroubledBackend } from '../../services/projectFolder/storage/troubledBackend.ts'
import { toBytes } from '../../services/projectFolder/storage/storageBackend.ts'
import { switchLiveCollab } from '../collabDocument/liveCollabSwitch.ts'
import { isFileContentConfirmed } from './loadedFiles.ts'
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

// A slow machine: whatever can be interrupted is.
vi.mock('../../services/app/pageTime.ts', () => ({
  createBreather: () => () => new Promise((resolve) => setImmediate(resolve)),
}))

/** A disk that the power leaves at a chosen write: of a temporary file half may have landed, of any other all or none. */
class DyingDisk extends TroubledBackend {
  writesLeft = Infinity
  isDead = false
  override async writeFile(path: string, data: Uint8Array | ArrayBuffer | Blob) {
    if (this.isDead) throw new Error('dead')
    if (--this.writesLeft < 0) {
      this.isDead = true
      if (path.includes('.tmp-')) {
        const bytes = await toBytes(data)
        await super.writeFile(path, bytes.slice(0, bytes.length / 2))
      }
      throw new Error('dead')
    }
    await super.writeFile(path, data)
  }
  override async deleteFile(path: string) {
    if (this.isDead) throw new Error('dead')
    return super.deleteFile(path)
  }
  async survivor(): Promise<DyingDisk> {
    this.isDead = true
    const next = new DyingDisk()
    for (const path of this.getAllPaths()) await next.writeFile(path, (await super.readFile(path))!)
    return next
  }
}

function createRandom(seed: number) {
  let state = seed
  const next = () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296
  }
  const below = (count: number) => Math.floor(next() * count)
  const pick = <T>(list: readonly T[]): T => list[below(list.length)]!
  return { below, pick }
}

/** Everything that a file's words have been, and from where on the user was told that they are saved. */
interface Past {
  states: string[]
  saved: number
}
const past = new Map<string, Past>()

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
async function checkDisk(disk: DyingDisk, place: string): Promise<void> {
  const found = new Set<string>()
  for (const path of disk.getAllPaths().filter(isProjectFile)) {
    const words = wordsInFile(await disk.json<HeskFile>(path))
    const owners = [...past].filter(([, { states }]) => states.includes(words))
    expect(owners.length, `${place}: ${path} holds what it never was: ${words}`).toBeGreaterThan(0)
    for (const [id, { states, saved }] of owners) if (states.lastIndexOf(words) >= saved) found.add(id)
  }
  for (const [id, { saved, states }] of past)
    if (saved >= 0) expect(found.has(id), `${place}: ${id} lost ${states[saved]}`).toBe(true)
}
async function readPast(disk: DyingDisk): Promise<void> {
  past.clear()
  for (const { id, filename } of getState().files) {
    const file = await disk.json<HeskFile | null>(`${projectPath}/files/${filename}`)
    if (file) past.set(id, { states: [wordsInFile(file)], saved: 0 })
  }
}

let count = 0
type Random = ReturnType<typeof createRandom>
const actions: ((random: Random, disk: DyingDisk) => unknown)[] = [
  () => getState().layers.length && type(`words ${++count}`),
  () => getState().layers.length && type(`words ${++count}`),
  (random) => {
    const own = getState().slides.filter((slide) => slide.fileId === getState().activeFileId)
    return own.length ? getState().setActiveSlide(random.pick(own).id) : undefined
  },
  (random) => getState().setActiveFile(random.pick(getState().files).id),
  // Not waited for: the next action comes while the file is being read.
  (random) => void getState().setActiveFile(random.pick(getState().files).id),
  () => {
    const { activeFileId, activeSlideId } = getState()
    if (activeSlideId && isFileContentConfirmed(activeFileId!)) getState().duplicateSlide(activeSlideId)
  },
  () => {
    const { activeSlideId, slides, activeFileId } = getState()
    const own = slides.filter((slide) => slide.fileId === activeFileId)
    if (activeSlideId && own.length > 1) getState().deleteSlide(activeSlideId)
  },
  () => getState().undo(),
  (random) => getState().files.length < 6 && getState().addFile(random.pick(['New', 'new']), 'presentation', canvas),
  (random) => getState().renameFile(random.pick(getState().files).id, random.pick(['Song', 'song', 'Psalm', 'New'])),
  (random) => vi.advanceTimersByTimeAsync(random.pick([100, 1000, 3000])),
  () => getState().flushAutoSaveNow(),
  () => void getState().flushAutoSaveNow(),
  (_random, disk) => {
    disk.failingWrites = disk.failingWrites.length ? [] : [/\.tmp-/]
  },
]

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  for (const name of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, name).mockImplementation(() => {})
})
afterEach(() => {
  forgetEverything()
  switchLiveCollab(true)
  vi.useRealTimers()
  vi.restoreAllMocks()
})

it.each([
  [true, 1],
  [true, 2],
  [false, 3],
  [false, 4],
])('never loses a word that was reported as saved (live collaboration %s, seed %i)', async (isLive, seed) => {
  switchLiveCollab(isLive)
  const random = createRandom(seed)
  let disk = new DyingDisk()
  const files = [storedFile('a', { a1: 'one', a2: 'two' }), storedFile('b', { b1: 'three' })]
  await openProject(disk, files)
  for (let round = 0; round < 150; round++) {
    await readPast(disk)
    await getState().setActiveFile(random.pick(getState().files).id)
    remember()
    disk.writesLeft = random.below(40)
    const trail: number[] = []
    for (let step = random.below(25); step > 0 && !disk.isDead; step--) {
      const action = random.below(actions.length)
      trail.push(action)
      await actions[action]!(random, disk)
      remember()
    }
    const next = await disk.survivor()
    await vi.advanceTimersByTimeAsync(0)
    forgetEverything()
    await checkDisk(next, `seed ${seed}, round ${round}, actions ${trail.join(' ')}`)
    disk = next
    await openProject(disk)
  }
})
