/*
 * Table-style checks of three sets of pure rules that need no relay or document: when a remote
 * context may lead this window, which parts of it are applied, and how shared records are read
 * when they are incomplete. The first test feeds one tracker through a sequence of calls, so its
 * lines depend on their order. The others build their input afresh for each case.
 */
import { expect, test } from 'vitest'
import { collectManifestFonts } from './manifestFonts.ts'
import {
  decideFollowNavigation,
  shouldFollowRemoteContext,
  type ActiveContext,
  type FollowInputs,
  type NavigationInputs,
} from './followRules.ts'
import { readWorkspaceFileEntry } from './workspaceRecords.ts'

const place = {
  fileId: 'f',
  slideId: 's',
  languageCode: 'en',
  formatId: 'hd',
  snapshotId: 'main',
  editorMode: 'design',
}
/**
 * Stamped 5/'b' unless a test says otherwise, which is older than the local stamp 10/'a' used
 * below.
 */
const context = (change: Partial<ActiveContext>): ActiveContext => ({ ...place, navTs: 5, navOrigin: 'b', ...change })

test('a guest lands at the first context it sees; after that only what is newer leads', () => {
  // Shared by the calls below, which is why reordering them changes the results.
  const tracker: FollowInputs['tracker'] = { seen: new Map(), hasLanded: false }
  const see = (peerId: number, seen: ActiveContext | null, more: Partial<FollowInputs> = {}) =>
    shouldFollowRemoteContext({
      tracker,
      mode: 'join',
      peerId,
      context: seen,
      lastStamp: { ts: 10, origin: 'a' },
      local: place,
      followEnabled: true,
      ...more,
    }) !== null
  expect(see(1, null)).toBe(false)
  // Stamp 5 is older than the local 10, so it can lead only as the first landing. The null context
  // before it must not have used that landing up.
  expect(see(1, context({ slideId: 'other' }))).toBe(true)
  // Peer 2 is new here, but the guest has landed, so even stamp 20 is merely noted; 21 then leads.
  expect(see(2, context({ slideId: 'third', navTs: 20 }))).toBe(false)
  expect(see(2, context({ slideId: 'fourth', navTs: 21 }))).toBe(true)
  expect(see(2, context({ slideId: 'fourth', navTs: 21 }))).toBe(false)
  expect(see(2, context({ slideId: 'fifth', navTs: 9 }))).toBe(false)
  // Equal time 10 is decided by the origin, where 'b' beats 'a'. The 21 seen earlier from this
  // peer doesn't stand in the way.
  expect(see(2, context({ slideId: 'sixth', navTs: 10, navOrigin: 'b' }))).toBe(true)
  expect(see(2, context({ slideId: 'last', navTs: 30 }), { followEnabled: false })).toBe(false)
})

test.each<[string, Partial<NavigationInputs>, object, string[]]>([
  ['a host stays in its file', { remote: context({ fileId: 'g' }), mode: 'host' }, {}, []],
  ['a guest goes along', { remote: context({ fileId: 'g' }) }, { fileId: 'g' }, []],
  [
    'a slide that is not here is left out, the format still changes',
    { remote: context({ slideId: 'gone', formatId: 'square' }) },
    { formatId: 'square' },
    ['slideId'],
  ],
  ['a guest follows into control mode', { remote: context({ editorMode: 'control' }) }, { editorMode: 'control' }, []],
  ['a host does not', { remote: context({ editorMode: 'control' }), mode: 'host' }, {}, []],
  ['the web site is for staff', { remote: context({ editorMode: 'website' }) }, {}, []],
  ['nobody is led to the start page', { remote: context({ editorMode: 'home' }) }, {}, []],
])('%s', (_name, inputs, apply, skipped) => {
  // The slide 'gone' is missing here on purpose. A row's own inputs are spread last below, so they
  // win over these defaults.
  const known = { slideIds: new Set(['s']), formatIds: new Set(['hd', 'square']), fileIds: new Set(['f', 'g']) }
  const given: NavigationInputs = {
    remote: place,
    local: place,
    ...known,
    mode: 'join',
    mayShowWebsite: false,
    ...inputs,
  }
  expect(decideFollowNavigation(given)).toEqual({ apply, skipped })
})

test('lists each face that a shared file is written in once', () => {
  const unit = (style: object) => ({ lines: [{ words: [{ style }] }] })
  const text = (fontWeight: unknown, more = {}) => ({ text: { fontFamily: 'Inter', fontWeight, ...more } })
  // The number 700 and the string '700' must count as one face. The structured text names no
  // weight and yields 400, while null and the broken layer are passed over.
  const layers = [text(700, { structuredText: unit({ fontFamily: 'Inter' }) }), text('700'), null, { text: 'broken' }]
  expect(collectManifestFonts({ slides: [{ variants: { a: { layers } } }, null, { variants: 3 }] })).toEqual([
    { family: 'Inter', weight: 700, style: 'normal' },
    { family: 'Inter', weight: 400, style: 'normal' },
  ])
})

test('reads a shared file that says little about itself', () => {
  // A numeric id comes back as a string, and absent fields get usable defaults instead of
  // undefined.
  expect(readWorkspaceFileEntry(new Map<string, unknown>([['id', 7]]))).toEqual({
    id: '7',
    name: '',
    fileType: 'design',
    defaultSize: { width: 1920, height: 1080 },
    createdAt: 0,
  })
})
