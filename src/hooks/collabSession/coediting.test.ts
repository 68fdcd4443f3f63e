import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import * as Y from 'yjs'
import { OwnPageSocket } from '../../../host/collab/ownPageSocket.ts'
import { createCollabRelay } from '../../../host/collab/relay.ts'
import { testPortsOf } from '../../../host/net/portsFixture.ts'
import { ownOrigin } from '../../../host/shell/addressServer.ts'
import { fileRoomOf } from '../../services/collab/rooms.ts'
import { slidesOf } from '../../services/collabDocument/manifest.ts'
import { TroubledBackend } from '../../services/projectFolder/storage/troubledBackend.ts'
import { connectWindows, openWindow, type Window } from './twoWindowsFixture.ts'

const relay = createCollabRelay({ origin: ownOrigin, firstPort: testPortsOf('coediting') })
connectWindows(relay, OwnPageSocket)

const song = { key: 'G', author: 'John Newton' }
let disk: TroubledBackend
let host: Window
let guest: Window

// Each reads the whole editor, which a busy machine takes its time for.
beforeAll(async () => {
  host = await openWindow()
  guest = await openWindow()
})
beforeEach(async () => {
  for (const name of ['log', 'info', 'warn'] as const) vi.spyOn(console, name).mockImplementation(() => {})
  disk = new TroubledBackend()
  const { storedFile } = host
  await host.openProject(disk, [
    storedFile('song', { s1: 'Amazing grace', s2: 'How sweet' }, { song, presentationSettings: { loopAtEnd: true } }),
    storedFile('other', { o1: 'Welcome' }),
  ])
  await host.getState().setActiveFile('song')
})
afterEach(async () => {
  vi.useRealTimers()
  guest.leaveCollabSession()
  host.leaveCollabSession()
  await guest.inProjectTurn(async () => {})
  for (const window of [host, guest]) {
    window.forgetEverything()
    window.switchLiveCollab(true)
    window.setFollowEnabled(true)
  }
  await relay.stop()
})
async function joinSession() {
  await host.startCollabSession('host')
  await expect.poll(() => relay.status().rooms.some(({ clients }) => clients > 0)).toBe(true)
  await guest.startCollabSession('join')
  await expect.poll(() => guest.words()).toEqual(['Amazing grace'])
}
const layersOf = ({ getState }: Window) =>
  getState()
    .layers.map(({ id, x, y, text }) => `${id} ${x} ${y} ${JSON.stringify(text?.content)}`)
    .toSorted()
/** One step, as the end of a drag makes it. */
function move({ getState }: Window, id: string, place: { x?: number; y?: number }): void {
  getState().updateLayer(id, place)
  getState().pushHistory(true)
}

test('two editors change a slide at once, lose each other, come back, and each undoes its own', async () => {
  await joinSession()
  host.type('Amazing grace!')
  host.getState().pushHistory(true)
  move(guest, 's1-words', { x: 70 })
  for (const window of [host, guest])
    await expect.poll(() => layersOf(window)).toEqual(['s1-words 70 0 "Amazing grace!"'])

  await relay.stop()
  move(host, 's1-words', { y: 11 })
  guest.getState().addLayer({ ...guest.getState().layers[0]!, name: 'second' })
  expect(layersOf(host)).toHaveLength(1)
  await relay.start()
  await expect.poll(() => layersOf(host)).toHaveLength(2)
  await expect.poll(() => layersOf(guest)).toEqual(layersOf(host))
  expect(layersOf(host).at(-1)).toBe('s1-words 70 11 "Amazing grace!"')

  guest.getState().undo()
  await expect.poll(() => layersOf(host)).toEqual(['s1-words 70 11 "Amazing grace!"'])
  host.getState().undo()
  await expect.poll(() => layersOf(guest)).toEqual(['s1-words 70 0 "Amazing grace!"'])
  guest.getState().undo()
  await expect.poll(() => layersOf(host)).toEqual(['s1-words 0 0 "Amazing grace!"'])
})

test('the host saves what a guest writes, also into a file that the host never opened', async () => {
  await joinSession()
  guest.type('Amazing love')
  await expect
    .poll(async () => host.wordsOf(await host.fileOnDisk(disk, 'song')))
    .toEqual({ s1: 'Amazing love', s2: 'How sweet' })
  guest.setFollowEnabled(false)
  expect(await guest.openCollabSharedFile('other')).toEqual({ ok: true })
  expect(guest.words()).toEqual(['Welcome'])
  guest.type('Welcome home')
  await expect.poll(async () => host.wordsOf(await host.fileOnDisk(disk, 'other'))).toEqual({ o1: 'Welcome home' })
  expect(guest.getState().isDirty).toBe(false)
  expect(await guest.openCollabSharedFile('gone')).toMatchObject({ error: 'This file is not in the shared project.' })
})

test('a guest who leaves has an empty editor, and its own project gets nothing of the host’s', async () => {
  const own = new TroubledBackend()
  await guest.openProject(own, [guest.storedFile('mine', { m1: 'my own' })])
  await guest.getState().setActiveFile('mine')
  guest.type('my own, edited')
  await joinSession()
  expect(guest.wordsOf(await guest.fileOnDisk(own, 'mine'))).toEqual({ m1: 'my own, edited' })
  own.writes = []
  guest.type('Amazing')
  guest.leaveCollabSession()
  await guest.inProjectTurn(async () => {})
  expect(guest.getState()).toMatchObject({ files: [], slides: [], layers: [], activeFileId: null, isDirty: false })
  await guest.openProject(own)
  await guest.getState().setActiveFile('mine')
  guest.type('saved again')
  await expect.poll(async () => guest.wordsOf(await guest.fileOnDisk(own, 'mine'))).toEqual({ m1: 'saved again' })
  expect(own.writes.every((path) => /mine|project\.hesk/.test(path))).toBe(true)
  await expect.poll(() => host.words()).toEqual(['Amazing'])
})

test('a guest who opens a project of its own has left the session, and saves again', async () => {
  const own = new TroubledBackend()
  await guest.openProject(own, [guest.storedFile('mine', { m1: 'my own' })])
  await joinSession()
  await guest.inProjectTurn(() => guest.openPlace({ backend: own, path: guest.projectPath, storageMode: 'opfs' }))
  expect(guest.collabStatus.get().phase).toBe('idle')
  expect(guest.getState().files.map(({ id }) => id)).toEqual(['mine'])
  await guest.getState().setActiveFile('mine')
  guest.type('mine again')
  await expect.poll(async () => guest.wordsOf(await guest.fileOnDisk(own, 'mine'))).toEqual({ m1: 'mine again' })
  host.type('Amazing')
  await expect
    .poll(async () => host.wordsOf(await host.fileOnDisk(disk, 'song')))
    .toEqual({ s1: 'Amazing', s2: 'How sweet' })
  expect(guest.getState().files).toHaveLength(1)
})

test('peers go where the others are, and a new file of the host is there for all', async () => {
  await joinSession()
  await host.getState().setActiveSlide('s2')
  await expect.poll(() => guest.words()).toEqual(['How sweet'])
  host.getState().selectLayers(['s2-words'])
  await expect.poll(() => guest.getState().selectedLayerIds).toEqual(['s2-words'])
  await guest.getState().setActiveSlide('s1')
  await expect.poll(() => host.words()).toEqual(['Amazing grace'])
  const id = host.getState().addFile('Notices', 'presentation', host.canvas)
  await expect.poll(() => guest.getState().activeFileId).toBe(id)
  expect(guest.getState().files.map(({ name }) => name)).toEqual(['song', 'other', 'Notices'])
  expect(guest.collabStatus.get()).toMatchObject({ phase: 'joined', peerCount: 1 })
})

test('a file that the host reads anew takes the place of the guest’s copy, and never mixes with it', async () => {
  await joinSession()
  host.getState().addLayer({ ...host.getState().layers[0]!, name: 'too much' })
  await expect.poll(() => layersOf(guest)).toHaveLength(2)
  await host.getState().flushAutoSaveNow()
  const restored = host.storedFile('song', { s1: 'Restored', s2: 'How sweet' })
  await disk.writeJSON(`${host.projectPath}/files/song.hesk`, restored)
  host.forgetCollabDocument('song')
  host.saveState.withoutMarks(() => host.setState({ slides: [], activeFileId: null, activeSlideId: null, layers: [] }))
  await host.getState().setActiveFile('song')
  for (const window of [host, guest]) await expect.poll(() => window.words()).toEqual(['Restored'])
  guest.type('Restored, together')
  await expect.poll(() => host.words()).toEqual(['Restored, together'])
})

test('a guest who still waits for a file gets the copy that takes its place, and after leaving none', async () => {
  const { connectToRoom, joinFileRoom, closeFileRooms, getFileRoom } = guest.rooms
  const port = await relay.start()
  guest.rooms.rememberRelayToken(relay.token)
  // On a busy machine the guest's patience could end before the test has put anything into the room.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const room = fileRoomOf('project', 'song')
  const former = connectToRoom(port, room, new Y.Doc(), { edition: 'former' })
  const joined = joinFileRoom('song', port, 'project')
  const late = joinFileRoom('late', port, 'project')
  await expect.poll(() => relay.status().rooms.map(({ clients }) => clients)).toEqual([2, 1])
  const { doc } = host.getCollabDocument('song')!
  const restored = connectToRoom(port, room, doc, { edition: 'restored', decides: true })
  expect(slidesOf((await joined)!)).toHaveLength(2)

  closeFileRooms()
  const shared = connectToRoom(port, fileRoomOf('project', 'late'), doc)
  expect([await late, getFileRoom('late')]).toEqual([null, null])
  for (const provider of [former, restored, shared]) provider.destroy()
})

test('what a guest writes while nobody saves counts as unsaved, and is saved once the host shares again', async () => {
  await joinSession()
  guest.setFollowEnabled(false)
  expect(await guest.openCollabSharedFile('other')).toEqual({ ok: true })
  host.leaveCollabSession()
  await expect.poll(() => guest.collabStatus.get().isHostMissing).toBe(true)
  expect(guest.describeUnsaved()).toBeNull()
  guest.type('Welcome home')
  expect(guest.getState().saveStatus).toBe('error')
  expect(guest.describeUnsaved()).toContain('what you changed in the shared project')
  // It shows another file, so nothing but the guest's asking brings it into this one.
  await host.startCollabSession('host')
  await expect.poll(async () => host.wordsOf(await host.fileOnDisk(disk, 'other'))).toEqual({ o1: 'Welcome home' })
  await expect.poll(() => guest.describeUnsaved()).toBeNull()
  expect(guest.collabStatus.get().isHostMissing).toBe(false)
})

test('a picture that a guest adds goes into the host’s project', async () => {
  await joinSession()
  const src = 'data:image/png;base64,iVBORw0KGgo='
  const fill = { id: 'f', type: 'image', visible: true, opacity: 1, blendMode: 'normal', image: { src } }
  const [layer] = guest.getState().layers
  guest
    .getState()
    .addLayer({ ...layer!, type: 'shape', text: undefined, shape: { type: 'rect', fills: [fill] } } as never)
  await expect
    .poll(async () => JSON.stringify(await host.fileOnDisk(disk, 'song')))
    .toMatch(/"src":"\.\.\/assets\/[^"]+"/)
})

test('the host saves a name and settings that a guest gives a file', async () => {
  await joinSession()
  expect(guest.getState().files[0]).toMatchObject({ song })
  guest.getState().renameFile('song', 'Opening song')
  guest.getState().updatePresentationSettings('song', { mode: 'loop' })
  guest.getState().setFileThemeId('song', 'dusk')
  await expect.poll(() => host.getState().files[0]).toMatchObject({ name: 'Opening song', themeId: 'dusk' })
  await expect
    .poll(() => disk.readJSON(`${host.projectPath}/files/Opening song.hesk`).catch(() => null))
    .toMatchObject({ name: 'Opening song', themeId: 'dusk', presentationSettings: { mode: 'loop', loopAtEnd: true } })
})

const slidesIn = ({ getState }: Window) =>
  getState()
    .slides.toSorted((a, b) => a.order - b.order)
    .map(({ id }) => id)

test('slides stay where a peer put them when another one changes a slide', async () => {
  await joinSession()
  guest.getState().moveSlideBefore('s2', 's1')
  await expect.poll(() => slidesIn(host)).toEqual(['s2', 's1'])
  host.getState().updateSlide('s1', { name: 'Verse' })
  await expect.poll(() => guest.getState().slides.some(({ name }) => name === 'Verse')).toBe(true)
  for (const window of [host, guest]) expect(slidesIn(window)).toEqual(['s2', 's1'])
})

test('a slide that two editors delete and both bring back is there once', async () => {
  await joinSession()
  await relay.stop()
  for (const { getState } of [host, guest]) {
    getState().deleteSlide('s2')
    getState().undo()
    getState().updateSlide('s1', { notes: 'edited' })
  }
  await relay.start()
  // Until both have heard each other, each has only its own.
  host.type('Both')
  await expect.poll(() => guest.words()).toEqual(['Both'])
  guest.type('All')
  await expect
    .poll(async () => host.wordsOf(await host.fileOnDisk(disk, 'song')))
    .toEqual({ s1: 'All', s2: 'How sweet' })
  for (const window of [host, guest]) await expect.poll(() => slidesIn(window)).toEqual(['s1', 's2'])
  const { slides } = (await host.fileOnDisk(disk, 'song'))!
  expect([slides.length, slides[0]!.notes]).toEqual([2, 'edited'])
})

test('a file that the host deletes is gone from the guest’s canvas too', async () => {
  await joinSession()
  guest.setFollowEnabled(false)
  host.getState().deleteFile('song')
  await expect.poll(() => guest.getState().files.map(({ id }) => id)).toEqual(['other'])
  expect(guest.getState()).toMatchObject({ activeFileId: null, layers: [], slides: [] })
})

test('says why a session can’t start', async () => {
  await expect(guest.startCollabSession('host')).rejects.toThrow('No project is open')
  await expect(guest.startCollabSession('join')).rejects.toThrow('No active session found')
  expect(guest.collabStatus.get()).toMatchObject({ phase: 'error', mode: 'join' })
  await joinSession()
  await expect(host.startCollabSession('host')).rejects.toThrow('already active')
  host.switchLiveCollab(false)
  expect(host.collabStatus.get().phase).toBe('idle')
  await expect(host.startCollabSession('host')).rejects.toThrow('currently disabled')
})
