import { afterEach, expect, it, vi } from 'vitest'
import type { CoOpState } from '../../hooks/editorStore/audienceRecords.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { endGuest, inviteLiveGuest } from './guestOperations.ts'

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

it('lets nobody take the place on air of a guest who dropped, but leaves one who is there alone', async () => {
  const answer = JSON.stringify({ token: 'link', invite: { id: 'invite', slot: '1' } })
  vi.stubGlobal('fetch', () => Promise.resolve(new Response(answer)))
  vi.stubGlobal('desktopAPI', { guests: { openSlot: async () => ({ ok: true }), setAdmitted: () => {} } })
  const session = { id: 's1', shortCode: 'ABC', status: 'live', ownerId: 'me', createdAt: 0 } as const
  useEditorStore.setState({ ovStatus: 'live', ovSession: session, ovCoOp: null, liveGuests: [] })
  const store = useEditorStore.getState()
  const { inputKey } = await inviteLiveGuest()
  store.guestSlotAdmissionChanged(inputKey, 5)
  store.guestIntakeUpdated(inputKey, { name: 'Ruth' })
  for (const [state, seat] of [
    ['connected', { admittedAt: 5, intakeName: 'Ruth' }],
    ['dropped', { admittedAt: null, intakeName: '' }],
  ] as const) {
    store.guestSlotStateChanged(inputKey, state)
    await inviteLiveGuest()
    expect(useEditorStore.getState().liveGuests).toMatchObject([seat])
  }
})
