import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { tlBlade } from '../../editor/timeline/timelineActions.ts'
import { TroubledBackend } from '../../services/projectFolder/storage/troubledBackend.ts'
import { switchLiveCollab } from '../collabDocument/liveCollabSwitch.ts'
import { fileOnDisk, forgetEverything, getState, openProject, storedFile } from '../saving/savingFixture.ts'
import { buildEditorTimelineProgram } from './editProgram.ts'

beforeEach(() => {
  for (const name of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, name).mockReturnValue()
})
afterEach(() => {
  forgetEverything()
  switchLiveCollab(true)
  vi.restoreAllMocks()
})

const starts = () => buildEditorTimelineProgram(getState()).blocks.map(({ startMs }) => startMs)

it.each([true, false])(
  'cuts a file of the kind "video" and keeps all that it held (collaboration: %s)',
  async (isLive) => {
    switchLiveCollab(isLive)
    const kept = {
      type: 'video' as const,
      arrangements: [{ id: 'short', name: 'Short', slideIds: ['a1'] }] as never,
      presentationSettings: { defaultTransition: { type: 'dissolve', durationMs: 700 } },
      script: { lines: ['Welcome'] },
    }
    const disk = new TroubledBackend()
    await openProject(disk, [storedFile('a', { a1: 'one', a2: 'two' }, kept)])
    await getState().setActiveFile('a')
    const before = starts()
    tlBlade(1000)
    const cut = [0, 1000, ...before.slice(1)]
    expect(starts()).toEqual(cut)
    // The slide stays on the screen over its cut.
    expect(buildEditorTimelineProgram(getState()).blocks.map(({ shownFromMs }) => shownFromMs)).toEqual([
      0,
      0,
      ...before.slice(1),
    ])
    await getState().flushAutoSaveNow()

    await openProject(disk)
    await getState().setActiveFile('a')
    expect(starts()).toEqual(cut)
    expect(await fileOnDisk(disk, 'a')).toMatchObject(kept)

    await getState().setActiveFile(getState().duplicateFile('a')!)
    expect(buildEditorTimelineProgram(getState()).notes).toEqual([])
    expect(starts()).toEqual(cut)
  },
)
