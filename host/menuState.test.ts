import { expect, it, vi } from 'vitest'
import type { MenuState } from '../bridge/areas/app.ts'
import { joinPageAndHost } from './ipc/joinPageAndHost.ts'
import { registerMenuState } from './menuState.ts'
import { MemoryShell } from './shell/memoryShell.ts'

it('tells every menu bar of the account and the recorder, until the recording page is gone', async () => {
  const { router, win, page } = joinPageAndHost()
  const events = new Map<string, () => void>()
  Object.assign(win, { trust: 'own', on: (event: string, listener: () => void) => events.set(event, listener) })
  const shell = Object.assign(new MemoryShell(), { windows: () => [win] })
  registerMenuState({ router, shell })
  const seen: MenuState[] = []
  page.menu.onState((state) => void seen.push(state))
  await vi.waitFor(() => expect(seen).toEqual([{ isAdmin: false, isRecording: false }]), 10_000)

  page.setAdminState(true)
  for (const state of ['recording', 'stopping', 'recording']) page.recording.notifyState(state)
  events.get('newPage')!()
  expect(seen.slice(1).map(({ isAdmin, isRecording }) => [isAdmin, isRecording])).toEqual([
    [true, false],
    [true, true],
    [true, false],
    [true, true],
    [true, false],
  ])
})
