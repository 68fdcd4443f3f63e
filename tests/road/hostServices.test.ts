/*
 * Scripts run in the page call what the host offers there as `desktopAPI`, and the test checks
 * both the answers and the files they leave on the disk. A small server on this machine takes the
 * place of the services that the program asks. The second test has the page restart the whole
 * program, and follows that through the file in which the browser notes its port.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { emptyFolder, start, within } from './driver/index.ts'

/** One service for everything that the program asks of others. */
async function startService(): Promise<string> {
  const server = createServer((request, response) => {
    // One path is refused, so that a sign-in that fails can be tried. Other paths get the same
    // short text, whether a calendar, a download or a web page is wanted.
    if (request.url === '/api/dropbox/auth-url') return response.writeHead(404).end()
    response.writeHead(200, { 'content-type': 'text/html' }).end('BEGIN:VCALENDAR')
  })
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => {
    // `close` alone would wait for connections that are still open.
    server.closeAllConnections()
    server.close()
  })
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

test('the page gets from the host what it cannot do itself', async () => {
  const service = await startService()
  const program = await start({
    home: emptyFolder(),
    env: { HESK_BACKEND_ADDRESS: service, HESK_CONTENT_ADDRESS: service },
  })
  const { home } = program
  const call = <Answer>(script: string) => program.run<Answer>(`desktopAPI.${script}`)
  // JSON text is also valid as a JavaScript literal, so paths and addresses get into a script with
  // their quotes escaped.
  const text = (value: unknown) => JSON.stringify(value)

  const pdf = await call<{ ok: boolean; base64: string }>('print.toPDF()')
  expect(Buffer.from(pdf.base64, 'base64').subarray(0, 5).toString()).toBe('%PDF-')
  expect(await call(`calendar.fetchIcs(${text(`${service}/a.ics`)})`)).toMatchObject({ text: 'BEGIN:VCALENDAR' })
  // The answer is cut down to two values in the page, so the picture itself does not have to
  // travel.
  expect(
    await call(`image.captureWebsite(${text(service)}, { width: 400, height: 400 }).then((a) => [a.ok, a.width])`),
  ).toEqual([true, 400])
  // The refusal comes as an answer with a reason; a call that throws would fail here.
  expect(await call('image.decodeImage(new Uint8Array(1), "a", "png")')).toMatchObject({
    reason: 'unsupported-platform',
  })
  expect(await call('oauth.start("dropbox")')).toMatchObject({ error: expect.stringContaining('responded 404') })
  expect(await call('oauth.clearCookies(["a.example"]).then(() => true)')).toBe(true)
  expect(await call('permissions.getStatus()')).toMatchObject({ screen: 'granted' })
  expect(await call('brand.extractFromWebsite("localhost")')).toMatchObject({ ok: false })
  expect((await call<string[]>('listFontFiles()')).length).toBeGreaterThan(0)

  const destPath = join(home, 'Documents/pack/a.ics')
  const request = { taskId: 't', files: [{ url: `${service}/a.ics`, destPath }] }
  // The listener is there before the download starts, or the first reports could be missed. What
  // `onProgress` returns takes it away again. The last share has to be 1, which is the whole.
  const shares = await program.run<number[]>(`(async () => {
    const shares = []
    const end = desktopAPI.download.onProgress((progress) => shares.push(progress.overallProgress))
    await desktopAPI.download.start(${text(request)})
    end()
    return shares
  })()`)
  expect([shares.at(-1), readFileSync(destPath, 'utf8')]).toEqual([1, 'BEGIN:VCALENDAR'])

  mkdirSync(join(home, 'show'))
  writeFileSync(join(home, 'show/a'), 'a')
  const archive = { sourceDir: join(home, 'show'), outputPath: join(home, 'show.zip') }
  expect(await call(`zip.createFromDir(${text(archive)})`)).toMatchObject({ entries: 1 })
  const saved = { directory: home, filename: 'show.zip' }
  // The bytes are written as code, because JSON would turn a Uint8Array into a plain object.
  const written = `writeFileToDir({ ...${text(saved)}, bytes: new Uint8Array(3) })`
  // The archive made above already has the name show.zip, so the new file has to step aside and
  // leave it whole.
  expect(await call(written)).toMatchObject({ finalFilename: 'show-1.zip' })

  // `spoolBegin` names the folder that the later spool calls need, and `spoolFinalize` comes last
  // and makes the zip of it. The backslash before the n is doubled, since a single one would put a
  // real line break into the quoted string of the page's script.
  const recorded = await program.run<{ bytes: number; zipPath: string }>(`(async () => {
    const { recording } = desktopAPI
    const dir = await recording.spoolBegin()
    await recording.spoolAppendText(dir, 'trace.jsonl', '{"type":"action","name":"a"}\\n')
    await recording.spoolAppendBytes(dir, 'rrweb.jsonl', new Uint8Array([49]))
    const source = await recording.getWindowSource()
    const picture = await recording.capturePage()
    if (!source.id || !source.name || !picture) throw new Error('nothing to record')
    const filename = 'hesk-recording-1.zip'
    return recording.spoolFinalize({ dir, metaJson: '{}', readme: '', filename })
  })()`)
  expect(readFileSync(recorded.zipPath)).toHaveLength(recorded.bytes)
})

test('a page can have the program start anew', async () => {
  const home = emptyFolder()
  const program = await start({ home })
  // Every browser writes here where it listens.
  const browser = () => readFileSync(join(home, '.config/hesk-editor/browser/DevToolsActivePort'), 'utf8')
  // Read before the restart, as the new browser writes over the file.
  const first = browser()
  const saved = join(home, 'saved')
  // The hook has to be in place before the restart is asked for. Its file proves that the old page
  // could still finish an asynchronous write before it went.
  await program.run(`globalThis.__heskFlushBeforeQuit = async () => {
    await desktopAPI.fs.writeFile(${JSON.stringify(saved)}, new TextEncoder().encode('the last word'))
  }`)
  // `void` drops the promise: the page may be gone before an answer comes.
  await program.run('void desktopAPI.permissions.relaunch()')
  await within(60, async () => browser() !== first)
  expect(readFileSync(saved, 'utf8')).toBe('the last word')
  // The first line of the file is the port. A browser that answers there is not enough: the
  // editor's page has to be among those it lists.
  const isEditorThere = async () => {
    // Asked each time: the browser may still be writing it.
    const [port] = browser().split('\n')
    const answer = await fetch(`http://127.0.0.1:${port}/json/list`)
    return ((await answer.json()) as { url: string }[]).some(({ url }) => url.startsWith('http://hesk.localhost/'))
  }
  await within(60, isEditorThere)
})
