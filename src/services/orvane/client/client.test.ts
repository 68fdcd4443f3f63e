import { expect, it, onTestFinished, vi } from 'vitest'
import { account, startAudienceService } from '../../../../tests/services/audience/index.ts'
import { advancedRecentlyByThisApp, loginWithWordPress, updateSnapshot } from './index.ts'
import type { LiveSnapshot } from '../snapshot/records.ts'
import { request, setJoinedViewer } from './request.ts'
import { ServerClock } from './ServerClock.ts'

it('asks for a new token once when its own ran out', async () => {
  const service = await startAudienceService()
  const signIn = async () => (await loginWithWordPress(service.address, account.token)).token
  const access = { baseUrl: service.address, token: await signIn() }
  service.expireTokens()
  expect(await request({ ...access, refresh: signIn }, 'GET', '/devices')).toEqual({ devices: [] })
  await expect(request({ ...access, refresh: async () => 'as bad' }, 'GET', '/devices')).rejects.toMatchObject({
    status: 401,
  })
  expect(service.callsTo('/devices')).toHaveLength(4)
})

it('gives up on a service that hangs, and publishes nothing from a machine that only watches', async () => {
  const service = await startAudienceService()
  const access = { baseUrl: service.address }
  service.hang()
  await expect(request(access, 'GET', '/devices', { limitMs: 50 })).rejects.toThrow('did not answer in time')
  setJoinedViewer('watched', true)
  await expect(request(access, 'POST', '/advance', { sessionId: 'watched', publishes: true })).rejects.toMatchObject({
    status: 409,
  })
  expect(service.callsTo('/advance')).toEqual([])
})

it("takes a large difference to the service's clock at once, and spreads a small one", async () => {
  const service = await startAudienceService()
  let passedMs = 0
  const clock = new ServerClock({ baseUrl: service.address, monotonicNow: () => passedMs, sampleCount: 12 })
  const offset = () => -clock.toLocalEpoch(0)!
  expect(clock.serverNow()).toBeNull()
  service.trouble.clockAheadMs = 60_000
  await clock.sync()
  const first = offset()
  expect(first).toBeCloseTo(60_000, -2)
  service.trouble.clockAheadMs += 150
  await clock.sync()
  expect(offset()).toBe(first)
  passedMs = 6000
  expect(offset()).toBeCloseTo(60_150, -2)
})

it('knows for a while which slides it pointed the audience at, also when the service was slow', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const service = await startAudienceService()
  const access = { baseUrl: service.address, sessionId: 'none' }
  const pushed = updateSnapshot(access, {} as LiveSnapshot, { hd: { slideId: 'first', variantId: 'en.hd.main' } })
  vi.setSystemTime(Date.now() + 20_000)
  await pushed.catch(() => {})
  expect(['first', 'second'].map(advancedRecentlyByThisApp)).toEqual([true, false])
  vi.setSystemTime(Date.now() + 4000)
  expect(advancedRecentlyByThisApp('first')).toBe(false)
})
