import { afterEach, expect, it, vi } from 'vitest'
import { audioEngine } from './AudioEngine.ts'
import { syncInputCaptures } from './audioInputs.ts'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('opens a microphone again that broke off, or that was in use, without being told of a change', async () => {
  vi.useFakeTimers()
  const track = Object.assign(new EventTarget(), { stop() {} })
  const stream = { getTracks: () => [track], getAudioTracks: () => [track] }
  const getUserMedia = vi.fn<() => Promise<object>>().mockResolvedValue(stream)
  const enumerateDevices = vi.fn<() => Promise<object[]>>().mockResolvedValue([{ deviceId: 'desk' }])
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia, enumerateDevices, addEventListener() {} } })
  const attached = vi.spyOn(audioEngine, 'attachStream').mockReturnValue(true)
  const warned = vi.spyOn(console, 'warn').mockReturnValue()
  syncInputCaptures([{ deviceId: 'desk', label: 'Desk', channelCount: 2 }])
  await vi.advanceTimersByTimeAsync(0)
  getUserMedia.mockRejectedValueOnce(new Error('in use')).mockRejectedValueOnce(new Error('in use'))
  track.dispatchEvent(new Event('ended'))
  await vi.advanceTimersByTimeAsync(10_000)
  expect(attached).toHaveBeenCalledTimes(2)
  expect(warned).toHaveBeenCalledTimes(1)

  enumerateDevices.mockResolvedValue([])
  track.dispatchEvent(new Event('ended'))
  await vi.advanceTimersByTimeAsync(60_000)
  expect(getUserMedia).toHaveBeenCalledTimes(4)
  expect(vi.getTimerCount()).toBe(0)
})
