import { captureCollabState } from '../../services/collabDocument/sidecar.ts'
import type { HeskFile } from '../../model/records.ts'
import { DesktopStorageBackend } from '../../services/projectFolder/storage/desktopStorageBackend.ts'
import { FakeHostFiles } from '../../services/projectFolder/storage/fakeHostFiles.ts'
import { createWebProjectApi } from '../../services/projectFolder/storage/webProjectApi.ts'
import { getCollabDocument } from '../collabDocument/documentRegistry.ts'
import { switchLiveCollab } from '../collabDocument/liveCollabSwitch.ts'
import { serializeCollabDocumentForSaving } from '../collabDocument/slideSync.ts'
import {
  canvas,
  forgetEverything,
  getState,
  openProject,
  projectPath,
  storedFile,
  type,
  words,
} from './savingFixture.ts'

/** Run with `tsx`. The page must never wait for a save as long as a frame lasts: its longest stall is what counts. */
const slideCount = 200
const mediaCount = 500
const formats = ['hd', 'vertical', 'square']

const line = 'Amazing grace, how sweet the sound that saved a wretch like me'
const media = Array.from({ length: mediaCount }, (_, index) => ({
  hash: `media${index}`,
  originalName: `${index}.png`,
  storedName: `${index}.png`,
  mimeType: 'image/png',
  fileSize: 4,
  usageCount: 1,
}))
const picture = (id: string, { hash, storedName }: (typeof media)[number]) => ({
  ...words(id, ''),
  type: 'image' as const,
  image: { src: `../assets/${storedName}`, assetHash: hash, fit: 'cover' as const },
})
/** Each slide shows its share of the media. */
const picturesOf = (slide: number, format: string) =>
  media
    .filter((_, index) => index % slideCount === slide)
    .map((entry) => picture(`s${slide}-${format}-${entry.hash}`, entry))

const presentation = {
  ...storedFile('a', {}),
  slides: Array.from({ length: slideCount }, (_, order) => ({
    id: `s${order}`,
    name: `Slide ${order}`,
    order,
    primaryLanguage: 'en',
    primaryFormatId: 'hd',
    variants: Object.fromEntries(
      formats.map((format) => [
        `en.${format}.main`,
        {
          canvasSize: canvas,
          layers: [
            ...[1, 2, 3, 4, 5].map((id) => words(`s${order}-${format}-${id}`, line)),
            ...picturesOf(order, format),
          ],
        },
      ]),
    ),
  })),
}

const turn = () => new Promise((resolve) => setImmediate(resolve))
/** As the host, it answers every call in a later turn. */
function connectHost(): void {
  const fs = Object.fromEntries(
    Object.entries(new FakeHostFiles().fs).map(([name, call]) => [
      name,
      async (...values: never[]) => {
        await turn()
        return (call as (...given: never[]) => Promise<unknown>)(...values)
      },
    ]),
  )
  Object.assign(globalThis, { desktopAPI: { isDesktopHost: true, fs } })
  const { backend: _place, ...areas } = createWebProjectApi(new DesktopStorageBackend(''))
  Object.assign(globalThis, { desktopAPI: { isDesktopHost: true, fs, ...areas } })
}

/** The longest time in which nothing else got its turn. */
async function longestStall(work: () => Promise<unknown>): Promise<number> {
  let longest = 0
  let last = performance.now()
  let isRunning = true
  const watch = () => {
    const now = performance.now()
    longest = Math.max(longest, now - last)
    last = now
    if (isRunning) setImmediate(watch)
  }
  setImmediate(watch)
  await work()
  watch()
  isRunning = false
  return longest
}
const since = (start: number) => `${(performance.now() - start).toFixed(1)} ms`
function time(name: string, work: () => unknown): string {
  const start = performance.now()
  work()
  return `${name} ${since(start)}`
}

console.info = console.log
for (const isLive of [true, false]) {
  switchLiveCollab(isLive)
  connectHost()
  const disk = new DesktopStorageBackend('')
  const assets = Object.fromEntries(media.map((entry) => [entry.hash, entry]))
  await disk.writeJSON(`${projectPath}/settings/assets.json`, { assets })
  for (const { storedName } of media) await disk.writeFile(`${projectPath}/assets/${storedName}`, new Uint8Array(4))
  await openProject(disk, [presentation as HeskFile], null)
  const start = performance.now()
  const stall = await longestStall(() => getState().setActiveFile('a'))
  console.log(`live collaboration ${isLive}: opened in ${since(start)}, longest stall ${stall.toFixed(1)} ms`)
  await new Promise((resolve) => setTimeout(resolve, 500))
  for (let save = 1; save <= 6; save++) {
    type(`edit ${save}`)
    const parts = [
      time('fold', () => getState().saveCurrentLayersToVariant()),
      time('read document', () => serializeCollabDocumentForSaving('a')),
      time('its state', () => captureCollabState(getCollabDocument('a')!)),
    ]
    const begun = performance.now()
    const longest = await longestStall(() => getState().flushAutoSaveNow())
    console.log(`  save ${save}: ${since(begun)}, longest stall ${longest.toFixed(1)} ms (${parts.join(', ')})`)
  }
}
forgetEverything()
process.exit(0)
