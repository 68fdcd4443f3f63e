import { expect, it, vi } from 'vitest'
import { joinPageAndHost } from '../host/ipc/joinPageAndHost.ts'
import { sendIfAlive } from '../host/ipc/router.ts'
import type { Sender, Win } from '../host/shell/shell.ts'
import { desktopApi, internalApi, moduleHostApi } from './contract.ts'
import { toProtocolUrl } from './desktopApi.ts'
import { buildBridgeObject, createPageClient } from './pageClient.ts'
import { listMembers, type MemberTable, type SubscriptionMember } from './members.ts'
import { encodeParts } from './wire.ts'

type Call = (...values: unknown[]) => unknown
const memberAt = (object: unknown, path: string) =>
  path.split('.').reduce((part, name) => (part as Record<string, unknown>)[name], object)
const push = (win: Win, member: SubscriptionMember, ...values: unknown[]) =>
  sendIfAlive(win, member, ...(values as never[]))

async function echo(table: MemberTable, object: unknown, join: ReturnType<typeof joinPageAndHost>) {
  const { router, win } = join
  const seen: Record<string, number> = {}
  for (const { path, member } of listMembers(table)) {
    seen[member.kind] = (seen[member.kind] ?? 0) + 1
    const own = memberAt(object, path)
    if (member.kind === 'local') {
      expect(own, path).toBeDefined()
      continue
    }
    const call = own as Call
    const values = (member.kind !== 'subscription' && member.names.length ? member.names : ['a', 'b']).map(
      (name, index) => (index ? { name, path } : new Uint8Array([index, 255])),
    )
    if (member.kind === 'request') {
      router.handle(member, (_from: Sender, ...got: unknown[]) => got)
      expect(await call(...values), path).toEqual(values)
    } else if (member.kind === 'message') {
      const got = vi.fn<Call>()
      router.listen(member, (_from: Sender, ...received: unknown[]) => got(...received))
      expect(call(...values), path).toBeUndefined()
      expect(got.mock.calls, path).toEqual([values])
    } else {
      const [first, second] = [vi.fn<Call>(), vi.fn<Call>()]
      const end = call(first) as () => void
      call(second)
      push(win, member, ...values)
      end()
      push(win, member)
      expect([first.mock.calls, second.mock.calls], path).toEqual([[values], [values, []]])
    }
  }
  return seen
}

it('carries every member of both objects to the host and back', async () => {
  const join = joinPageAndHost()
  const desktop = await echo(desktopApi, join.page, join)
  const modules = await echo(moduleHostApi, buildBridgeObject(moduleHostApi, join.client), join)
  const total = (seen: Record<string, number>) => Object.values(seen).reduce((sum, count) => sum + count, 0)
  // Not an empty walk.
  expect(total(desktop)).toBeGreaterThan(300)
  expect(total(modules)).toBeGreaterThan(8)
})

it('sends the bytes of a file as they are, never as a list of numbers', async () => {
  const { router, page } = joinPageAndHost()
  const bytes = Buffer.from([7, 8])
  const toJSON = vi.spyOn(bytes, 'toJSON')
  router.handle(desktopApi.fs.readFile, () => bytes)
  expect(await page.fs.readFile('/film.mp4')).toEqual(new Uint8Array([7, 8]))
  expect(toJSON).not.toHaveBeenCalled()
})

it('hands large bytes on uncopied, and all bytes in their places', async () => {
  const [film, note, font] = [70_000, 3, 80_000].map((length) => new Uint8Array(length).fill(length % 251))
  expect(encodeParts({ kind: 'answer', id: 1, value: film })).toContain(film)
  const { router, page } = joinPageAndHost()
  router.handle(desktopApi.settings.read, () => ({ film, list: [note, 'between', font], end: 1 }))
  expect(await page.settings.read('', '')).toEqual({ film, list: [note, 'between', font], end: 1 })
})

it('carries numbers that JSON has no word for, and leaves a missing argument missing', async () => {
  const { router, page } = joinPageAndHost()
  const got = vi.fn<Call>()
  router.listen(desktopApi.guests.reportHubLevel, (_from, peakDbfs) => got(peakDbfs))
  page.guests.reportHubLevel(-Infinity)
  expect(got).toHaveBeenCalledWith(-Infinity)
  router.handle(desktopApi.resolveGoogleFontUrl, (_from, family, weight = 400, style) => `${family} ${weight} ${style}`)
  expect(await page.resolveGoogleFontUrl('Inter', undefined, 'italic')).toBe('Inter 400 italic')
})

it('rejects a request that nobody answers, with a sentence', async () => {
  await expect(joinPageAndHost().page.getVersion()).rejects.toThrow('not available here (app:getVersion)')
})

it('fails what was asked before the link broke, and goes on behind it', async () => {
  let breakLink = () => {}
  const sent = vi.fn<Call>()
  const client = createPageClient({ send: sent, onData() {}, onBreak: (listener) => (breakLink = listener) })
  const save = client.request(desktopApi.heskfile.write, ['/show.hesk', {}])
  breakLink()
  await expect(save).rejects.toThrow('interrupted')
  void client.request(desktopApi.heskfile.write, ['/show.hesk', {}])
  expect(sent).toHaveBeenCalledTimes(2)
})

it('collects what the host kept while no page listened', () => {
  const { router, win, page } = joinPageAndHost()
  router.listen(internalApi.deepLinkSubscribe, () => {
    push(win, internalApi.deepLink, { action: 'open', slug: 'kept' })
  })
  const links = vi.fn<Call>()
  page.onDeepLink(links)
  expect(links.mock.calls).toEqual([[{ action: 'open', slug: 'kept' }]])
})

it.each([
  { answer: false, expected: [false] },
  { answer: true, expected: [true] },
  { answer: null, expected: [true] },
])('tells a new listener whether the window is visible: $answer', async ({ answer, expected }) => {
  const { router, win, page } = joinPageAndHost()
  if (answer !== null) router.handle(internalApi.getWindowVisibility, () => answer)
  const seen: boolean[] = []
  const end = page.onWindowVisibility((visible) => seen.push(visible))
  await vi.waitFor(() => expect(seen).toEqual(expected), 10_000)
  push(win, internalApi.windowVisibility, false)
  end()
  push(win, internalApi.windowVisibility, true)
  expect(seen).toEqual([...expected, false])
})

it('listens on both memory channels and hands over the bare list of sources', () => {
  const { win, page } = joinPageAndHost()
  const [onSample, onWarning, onSources] = [vi.fn<Call>(), vi.fn<Call>(), vi.fn<Call>()]
  const end = page.onMemorySample(onSample, onWarning)
  page.liveInputs.ndi.onSources(onSources)
  push(win, internalApi.memorySample, { totalMb: 1 })
  push(win, internalApi.memoryGrowth, { growthMb: 2 }, { totalMb: 3 })
  push(win, internalApi.ndiSources, { sources: [{ name: 'Stage' }] })
  end()
  push(win, internalApi.memorySample, { totalMb: 4 })
  push(win, internalApi.memoryGrowth, {}, {})
  expect(onSample.mock.calls).toEqual([[{ totalMb: 1 }]])
  expect(onWarning.mock.calls).toEqual([[{ growthMb: 2 }, { totalMb: 3 }]])
  expect(onSources.mock.calls).toEqual([[[{ name: 'Stage' }]]])
})

it.each([
  [async () => '/music/song.txt', '/music/song.txt'],
  [async () => '', null],
  [() => Promise.reject(new Error('gone')), null],
  [undefined, null],
])('finds the path of a dropped file and never throws (%#)', async (pathOf, path) => {
  expect(await joinPageAndHost(pathOf).page.getPathForFile(new File(['x'], 'song.txt'))).toBe(path)
})

it.each([
  ['/Users/me//Show Files/a b#1?.mp4', 'hesk-asset://local/Users/me/Show%20Files/a%20b%231%3F.mp4'],
  ['/media/Ünï%20.png', 'hesk-asset://local/media/%C3%9Cn%C3%AF%2520.png'],
  ['C:\\Shows\\a.png', 'hesk-asset://local/C%3A%5CShows%5Ca.png'],
])('makes a media address of %s', (path, address) => expect(toProtocolUrl(path)).toBe(address))
