import { chmodSync, mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startInTestFolder } from '../files/testFolders.ts'
import { startTestService } from '../net/testService.ts'
import { MemoryShell } from '../shell/memoryShell.ts'
import { registerCalendarHandlers } from './calendarHandlers.ts'
import { registerFontHandlers } from './fontHandlers.ts'
import { captureLimits, registerImageHandlers } from './imageHandlers.ts'

let folders: ReturnType<typeof startInTestFolder>
beforeEach(() => void (folders = startInTestFolder()))
afterEach(() => folders.end())
const put = (...names: string[]) => {
  const path = folders.at(...names)
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, names.at(-1)!)
  return path
}

it('reads calendar feeds, and says what is wrong with one', async () => {
  const megabytes = (count: number) => Buffer.alloc(count * 1024 ** 2, ' ')
  const { fetch } = await startTestService((request, response) => {
    if (request.url === '/slow') return response.write('BEGIN')
    if (request.url === '/broken') return request.socket.destroy()
    if (request.url === '/declared') response.setHeader('content-length', megabytes(21).length)
    if (request.url === '/gone') response.statusCode = 404
    const isLarge = request.url === '/large' || request.url === '/declared'
    response.end(isLarge ? megabytes(21) : `BEGIN:VCALENDAR ü ${request.headers.accept}`)
  })
  registerCalendarHandlers(folders, { fetchAddress: fetch, limitMs: 12_000 })
  const failed = (error: string, status = 0) => ({ ok: false, status, text: '', error })
  const cases: [string, object][] = [
    ['/a.ics', { ok: true, status: 200, text: 'BEGIN:VCALENDAR ü text/calendar, text/plain;q=0.9, */*;q=0.8' }],
    ['/gone', failed('Feed responded 404.', 404)],
    ['/declared', failed('That calendar feed is too large to read.', 200)],
    ['/large', failed('That calendar feed is too large to read.', 200)],
    ['/slow', failed('The calendar feed took too long to answer.')],
    ['/broken', failed('Could not reach that calendar feed.')],
  ]
  for (const [path, expected] of cases)
    expect(await folders.page.calendar.fetchIcs(`https://church.example${path}`), path).toEqual(expected)
  expect(await folders.page.calendar.fetchIcs('webcal://a')).toEqual(
    failed('Calendar feeds must be http or https URLs.'),
  )
})

it("lists and reads the machine's font files, and nothing beside them", async () => {
  const wanted = [put('fonts/A.TTF'), put('fonts/more/b.otf'), put('fonts/more/c.ttc')]
  put('fonts/d.woff2')
  const secret = put('fonts-other/e.ttf')
  // Followed without memory, two such links never end.
  symlinkSync(folders.at('fonts'), folders.at('fonts/one'))
  symlinkSync(folders.at('fonts'), folders.at('fonts/more/two'))
  registerFontHandlers(folders, { folders: [folders.at('fonts'), folders.at('none')], platform: 'linux' })
  const { page } = folders
  expect((await page.listFontFiles()).toSorted()).toEqual(wanted.toSorted())
  expect(Buffer.from((await page.getFontFileBinary(wanted[0]!))!).toString()).toBe('fonts/A.TTF')
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(await page.getFontFileBinary(secret)).toBeNull()
  expect(await page.getFontFileBinary(folders.at('fonts') + '/../fonts-other/e.ttf')).toBeNull()
  expect(warn).toHaveBeenCalledTimes(2)
  expect(await page.getSystemFonts()).toEqual([])
})

it('finds plain font files of the web service', async () => {
  const asked: string[] = []
  const { fetch } = await startTestService((request, response) => {
    asked.push(request.url!)
    if (request.url === '/bold.ttf') return response.end('font')
    const file = request.url!.includes('Modern') ? 'a.woff2' : 'bold.ttf'
    const old = request.headers['user-agent']?.includes('Safari/533')
    response.end(old ? `@font-face { src: url(https://files.example/${file}) format('truetype') }` : '')
  })
  registerFontHandlers(folders, { fetchAddress: fetch, folders: [] })
  const { page } = folders
  expect(await page.resolveGoogleFontUrl('Salt & Light', 700, 'italic')).toBe('https://files.example/bold.ttf')
  expect(Buffer.from((await page.fetchGoogleFontBinary('Inter'))!).toString()).toBe('font')
  expect(await page.fetchGoogleFontBinary('Modern')).toBeNull()
  expect(asked.slice(0, 2)).toEqual(['/css?family=Salt%20%26%20Light:700italic', '/css?family=Inter:400'])
})

it('captures two websites at a time, and no more than eight wait', async () => {
  const shell = new MemoryShell()
  registerImageHandlers({ ...folders, shell }, { limits: { ...captureLimits, CAPTURE_SETTLE_MS: 20 } })
  const { image } = folders.page
  let most = 0
  const open = shell.open.bind(shell)
  const opened = vi.spyOn(shell, 'open').mockImplementation(async (options) => {
    const win = await open(options)
    most = Math.max(most, shell.windows().length)
    return win
  })
  const captures = Array.from({ length: 9 }, () => image.captureWebsite('a.example', { width: 100, height: 10_000 }))
  const answers = await Promise.all(captures)
  expect(answers.map((answer) => answer.ok || answer.reason)).toEqual([...Array<boolean>(8).fill(true), 'busy'])
  expect([most, shell.windows().length]).toEqual([2, 0])
  expect(opened.mock.calls[0]![0]).toMatchObject({
    trust: 'throwaway',
    bounds: { width: 320, height: 3840 },
  })
  expect(await image.captureWebsite('stage:80', { width: 1, height: 1 })).toEqual({ ok: false, reason: 'invalid-url' })
})

it('decodes pictures with the program that macOS brings', async () => {
  const decoder = put('bin/sips')
  // Answers with its source and how it was called.
  writeFileSync(decoder, `#!/bin/sh\n{ cat "$4"; echo " $1 $2 $3 $(basename "$4")"; } > "$6"\n`)
  chmodSync(decoder, 0o755)
  vi.stubEnv('PATH', `${folders.at('bin')}:${process.env.PATH}`)
  registerImageHandlers({ ...folders, shell: new MemoryShell() }, { platform: 'darwin' })
  const picture = readFileSync(put('a.heic'))
  const answer = await folders.page.image.decodeImage(picture, 'Möwe 1.heic', 'webp')
  expect(answer.ok && Buffer.from(answer.data).toString()).toBe('a.heic -s format jpeg M_we_1.heic\n')
  writeFileSync(decoder, '#!/bin/sh\nexit 1\n')
  expect(await folders.page.image.decodeImage(picture, '', 'png')).toEqual({ ok: false, reason: 'decode-failed' })
  vi.unstubAllEnvs()
})
