import { expect, it, onTestFinished, vi } from 'vitest'
import { liveInputOpeners } from './openers.ts'

it('finds a camera that has another id now, but takes none for its twin', async () => {
  let present: string[] = []
  const getUserMedia = vi.fn<(wanted: object) => Promise<never>>().mockRejectedValue(new Error('none'))
  const enumerateDevices = async () =>
    present.map((deviceId) => ({ kind: 'videoinput', deviceId, label: 'USB3 Video' }))
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia, enumerateDevices } })
  onTestFinished(() => void vi.unstubAllGlobals())
  const config = { id: 'a', name: 'A', kind: 'webcam' as const, opts: { deviceId: 'pulpit', label: 'USB3 Video' } }
  async function openedWith(...cameras: string[]) {
    present = cameras
    await liveInputOpeners['webcam']!('pulpit', { config, report() {}, lost() {} }).catch(() => {})
    return getUserMedia.mock.lastCall![0]
  }
  const opening = (exact: string) => ({ video: expect.objectContaining({ deviceId: { exact } }) as unknown })
  expect(await openedWith('piano')).toMatchObject(opening('piano'))
  expect(await openedWith('piano', 'pulpit')).toMatchObject(opening('pulpit'))
  expect(await openedWith('piano')).toMatchObject(opening('pulpit'))
  expect(await openedWith('piano', 'other socket')).toMatchObject(opening('other socket'))
})
