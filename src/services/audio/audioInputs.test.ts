import { afterEach, expect, it, vi } from 'vitest'
import { audioEngine } from './AudioEngine.ts'
import { findInput, syncInputCaptures } from './audioInputs.ts'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const deskAt = (deviceId: string) => ({ deviceId, label: 'Desk', kind: 'audioinput' })

it('opens a microphone again that broke off, or that was in use, without being told of a change', async () => {
  vi.useFakeTimers()
  const track = Object.assign(new EventTarget(), { stop() {} })
  const stream = { getTracks: () => [track], getAudioTracks: () => [track] }
  const getUserMedia = vi.fn<() => Promise<object>>().mockResolvedValue(stream)
  const enumerateDevices = vi.fn<() => Promise<object[]>>().mockResolvedValue([deskAt('first socket')])
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia, enumerateDevices, addEventListener() {} } })
  const attached = vi.spyOn(audioEngine, 'attachStream').mockReturnValue(true)
  const warned = vi.spyOn(console, 'warn').mockReturnValue()
  syncInputCaptures([{ deviceId: 'first socket', label: 'Desk', channelCount: 2 }])
  await vi.advanceTimersByTimeAsync(0)
  getUserMedia.mockRejectedValueOnce(new Error('in use')).mockRejectedValueOnce(new Error('in use'))
  track.dispatchEvent(new Event('ended'))
  await vi.advanceTimersByTimeAsync(10_000)
  expect(attached).toHaveBeenCalledTimes(2)
  expect(warned).toHaveBeenCalledTimes(1)

  enumerateDevices.mockResolvedValue([deskAt('other socket')])
  track.dispatchEvent(new Event('ended'))
  await vi.advanceTimersByTimeAsync(10_000)
  expect(getUserMedia).toHaveBeenCalledTimes(5)
  expect(getUserMedia).toHaveBeenLastCalledWith({
    audio: expect.objectContaining({ deviceId: { exact: 'other socket' } }),
  })

  enumerateDevices.mockResolvedValue([])
  track.dispatchEvent(new Event('ended'))
  await vi.advanceTimersByTimeAsync(60_000)
  expect(getUserMedia).toHaveBeenCalledTimes(5)
  expect(vi.getTimerCount()).toBe(0)
})

it('takes no microphone for another one of the same make', () => {
  const [one, two] = ['one', 'two'].map((deviceId) => ({ deviceId, label: 'Desk', channelCount: 1 }))
  const find = (...present: string[]) =>
    [one!, two!].map((device) => findInput(device, present.map(deskAt), [one!, two!])?.deviceId)
  expect(find('one', 'new')).toEqual(['one', 'new'])
  expect(find('one')).toEqual(['one', undefined])
  expect(find('new')).toEqual([undefined, undefined])
  expect(find('new', 'newer')).toEqual([undefined, undefined])
})
