import { afterEach, expect, it, vi } from 'vitest'
import type { CoOpState } from '../../hooks/editorStore/audienceRecords.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { endGuest } from './guestOperations.ts'

afterEach(() => vi.unstubAllGlobals())

it('ends the call of a guest only on the machine that hosts the session', async () => {
  const fetch = vi.fn(() => Promise.resolve(new Response('{}')))
  vi.stubGlobal('fetch', fetch)
  const session = { id: 's1', shortCode: 'ABC', status: 'live', ownerId: 'me', createdAt: 0 } as const
  for (const [you, calls] of [
    ['viewer', 0],
    ['host', 1],
  ] as const) {
    useEditorStore.setState({ ovStatus: 'live', ovSession: session, ovCoOp: { control: { you } } as CoOpState })
    useEditorStore
      .getState()
      .guestSlotInvited({ inputKey: 'guest:ABC/1', sessionCode: 'ABC', slot: 1, label: 'Guest 1' })
    await endGuest(useEditorStore.getState().liveGuests[0]!)
    expect(useEditorStore.getState().liveGuests).toEqual([])
    expect(fetch).toHaveBeenCalledTimes(calls)
  }
})
