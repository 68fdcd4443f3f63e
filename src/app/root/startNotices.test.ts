import { afterEach, expect, it, vi } from 'vitest'
import { toastService, type ToastMessage } from '../../services/app/toastService.ts'
import { tellHowLastSessionEnded } from './startNotices.ts'

afterEach(() => vi.unstubAllGlobals())

it('tells everything about the last session in the one note that stays', async () => {
  vi.stubGlobal('desktopAPI', {
    takeCrashMarker: async () => ({ at: 1 }),
    sharedProjects: { list: async () => ({ projects: [], registryLost: true, availability: {} }) },
  })
  const notes: ToastMessage[] = []
  const stop = toastService.subscribe((note) => notes.push(note))
  await tellHowLastSessionEnded()
  stop()
  expect(notes.at(-1)!.message).toMatch(/after a crash.*\n.*list of your shared projects/)
})
