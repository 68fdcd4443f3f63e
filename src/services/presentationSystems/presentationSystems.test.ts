import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { expect, it, onTestFinished, vi } from 'vitest'
import { commonLibraryFolder, listProPresenterLibraryPresentations } from '../proPresenter/network/libraries.ts'
import { presentationSystemApi as api } from './presentationSystemApi.ts'

const host = '127.0.0.1'

/** Answers by path, or by FreeShow's action; a number is a status. */
async function startProgram(answers: Record<string, unknown> = {}) {
  const asked: string[] = []
  const server = createServer((request, response) => {
    void text(request).then((body) => {
      asked.push(body || request.url!)
      const answer = answers[body ? (JSON.parse(body) as { action: string }).action : request.url!]
      if (typeof answer === 'function') return answer(response)
      if (typeof answer === 'number') return response.writeHead(answer).end()
      return response.end(JSON.stringify(answer))
    })
  })
  await new Promise<void>((resolve) => server.listen(0, host, resolve))
  onTestFinished(() => server.close().closeAllConnections())
  return { asked, port: (server.address() as AddressInfo).port }
}

it('sends each program what it understands, and lets no name change the path', async () => {
  const { asked, port } = await startProgram({ '/v1/macro/m/trigger': 404, next_slide: 500 })
  await api.clearLayer('propresenter', host, port, 'overlays')
  await api.triggerSlide('anything', host, port, '../a b', 3)
  await api.clearLayer('freeshow', host, port, 'all')
  expect(asked.toSorted()).toEqual([
    '/v1/clear/layer/messages',
    '/v1/clear/layer/props',
    '/v1/presentation/..%2Fa%20b/3/trigger',
    '{"action":"clear_all"}',
  ])
  await expect(api.triggerMacro('propresenter', host, port, 'm')).rejects.toThrow('404')
  await expect(api.triggerNext('freeshow', host, port)).rejects.toThrow('FreeShow API error: 500')
  await expect(api.getLooks('propresenter', 'a.example/x?', port)).rejects.toThrow('not the name of a computer')
})

it('gives the answers of both in one form', async () => {
  const timer = { allows_overrun: true, countdown: { duration: 300 } }
  const slides = { a: { group: 'Verse', children: ['x', 'y'] }, b: { group: 'Chorus' }, c: { group: 'Verse' } }
  const { port } = await startProgram({
    '/v1/timers': [{ id: { uuid: 't', name: 'Sermon' }, ...timer }],
    get_timers: { t: { name: 'Sermon', ...timer } },
    '/v1/playlists': [{ id: { uuid: 'p', name: 'Sunday' }, children: [{}] }],
    get_show: { name: 'Grace', slides, layouts: { first: { slides: [{ id: 'a' }, 'b', 'gone', { id: 'c' }] } } },
  })
  for (const backend of ['propresenter', 'freeshow'])
    expect(await api.getTimers(backend, host, port)).toEqual([
      { id: 't', name: 'Sermon', allowsOverrun: true, countdownDuration: 300 },
    ])
  expect(await api.getPlaylists('propresenter', host, port)).toEqual([
    { id: 'p', name: 'Sunday', children: [{ id: '', name: '', children: [] }] },
  ])
  expect(await api.getPresentationDetail('freeshow', host, port, 's')).toMatchObject({
    slideCount: 5,
    groups: [
      { name: 'Verse', slideCount: 4, startIndex: 0 },
      { name: 'Chorus', startIndex: 4 },
    ],
  })
  expect(await api.getSlideThumbnail('freeshow', host, port, 's', 0)).toBeNull()
})

it("follows ProPresenter's slide through pieces of any size, and tells when the feed is lost", async () => {
  const update = (index: number) =>
    `${JSON.stringify({ presentation_index: { index, presentation_id: { uuid: 'u', name: 'A' } } })}\r\n\r\n`
  const feed = update(1) + update(2)
  const answer = (response: ServerResponse) => response.write(feed.slice(0, 100), () => response.end(feed.slice(100)))
  const { port } = await startProgram({ '/v1/presentation/slide_index?chunked=true': answer })
  const seen: unknown[] = []
  await new Promise<void>((lost) => api.connectStatus('propresenter', host, port, (status) => seen.push(status), lost))
  expect(seen).toEqual(
    [1, 2].map((index) => ({ current: { presentation: { uuid: 'u', name: 'A' }, slide: { index } } })),
  )
})

it('lists the libraries that answer, in either form', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { port } = await startProgram({
    '/v1/libraries': [{ uuid: '1', name: 'Songs' }, { uuid: '2' }, { id: { uuid: '3', name: 'Talks' } }],
    '/v1/library/1': { items: [{ uuid: 'a', name: 'A' }] },
    '/v1/library/2': 500,
    '/v1/library/3': [{ id: { uuid: 'b', name: 'B' } }],
  })
  expect(await listProPresenterLibraryPresentations(host, port)).toEqual([
    { uuid: 'a', name: 'A', libraryId: '1', libraryName: 'Songs' },
    { uuid: 'b', name: 'B', libraryId: '3', libraryName: 'Talks' },
  ])
})

it.each([
  [['C:\\Lib\\A.pro', '', 'C:\\Lib\\More\\B.pro'], 'C:/Lib'],
  [['/A.pro'], null],
  [[], null],
])('finds the folder of %j', (paths, folder) =>
  expect(commonLibraryFolder(paths.map((path) => ({ path })))).toBe(folder),
)
